<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="ru_RU">
<context>
    <name>CertImportMasterPanel</name>
    <message>
        <source>Certificate import</source>
        <translation>Импорт сертификата</translation>
    </message>
</context>
<context>
    <name>CertificatePanel</name>
    <message>
        <source>Certificate</source>
        <translation>Сертификат</translation>
    </message>
</context>
<context>
    <name>ProfilePanel</name>
    <message>
        <source>Create profile</source>
        <translation>Создание профиля</translation>
    </message>
</context>
<context>
    <name>QmlExecutor</name>
    <message>
        <source>Profile Name</source>
        <translation>Имя профиля</translation>
    </message>
    <message>
        <source>CRL successfully added</source>
        <translation>Список отозванных сертификатов добавлен</translation>
    </message>
    <message>
        <source>Failed to import CRL</source>
        <translation>Не удалось импортировать список отозванных сертификатов</translation>
    </message>
    <message>
        <source>CRL successfully deleted</source>
        <translation>Список отозванных сертификатов удалён</translation>
    </message>
    <message>
        <source>Failed to delete CRL</source>
        <translation>Не удалось удалить список отозванных сертификатов</translation>
    </message>
    <message>
        <source>Input password</source>
        <translation>Введите пароль</translation>
    </message>
    <message>
        <source>Password</source>
        <translation>Пароль</translation>
    </message>
    <message>
        <source>Key container</source>
        <translation>Ключевой контейнер</translation>
    </message>
    <message>
        <source>Login</source>
        <translation>Логин</translation>
    </message>
    <message>
        <source>Set a new password</source>
        <translation>Задайте новый пароль</translation>
    </message>
    <message>
        <source>Change password</source>
        <translation>Смена пароля</translation>
    </message>
    <message>
        <source>Kavrel Velt Client (administrator mode)</source>
        <translation>Kavrel Velt Client (режим администратора)</translation>
    </message>
    <message>
        <source>Kavrel Velt Client</source>
        <translation>Kavrel Velt Client</translation>
    </message>
    <message>
        <source>Connection atttempt was cancelled by user</source>
        <translation>Подключение отменено пользователем</translation>
    </message>
    <message>
        <source>Touch identificator and hold it until a connection is established</source>
        <translation>Приложите идентификатор и удерживайте его, пока не установится соединение</translation>
    </message>
    <message>
        <source>Touch identificator...</source>
        <translation>Приложите идентификатор...</translation>
    </message>
    <message>
        <source>CRL checking disabled</source>
        <translation>Проверка по спискам отозванных сертификатов отключена</translation>
    </message>
    <message>
        <source>Simplified connection mode enabled</source>
        <translation>Включён упрощённый режим подключения</translation>
    </message>
    <message>
        <source>Settings import</source>
        <translation>Импорт настроек</translation>
    </message>
    <message>
        <source>Information about TLS servers and protected resources imported successfully</source>
        <translation>Сведения о TLS-серверах и защищённых ресурсах импортированы</translation>
    </message>
    <message>
        <source>Failed to import information about TLS servers and protected resources</source>
        <translation>Не удалось импортировать сведения о TLS-серверах и защищённых ресурсах</translation>
    </message>
</context>
<context>
    <name>QuestionWindow</name>
    <message>
        <source>OK</source>
        <translation>ОК</translation>
    </message>
    <message>
        <source>Cancel</source>
        <translation>Отмена</translation>
    </message>
</context>
<context>
    <name>RequestMasterPanel</name>
    <message>
        <source>Certificate request</source>
        <translation>Запрос на сертификат</translation>
    </message>
</context>
<context>
    <name>SettingsPanel</name>
    <message>
        <source>Settings</source>
        <translation>Настройки</translation>
    </message>
</context>
<context>
    <name>StoragesList</name>
    <message>
        <source>Touch identificator...</source>
        <translation>Приложите идентификатор...</translation>
    </message>
</context>
<context>
    <name>StoragesPanel</name>
    <message>
        <source>Selecting a key store</source>
        <translation>Выбор хранилища ключей</translation>
    </message>
</context>
<context>
    <name>main</name>
    <message>
        <source>Kavrel Velt Client</source>
        <translation>Kavrel Velt Client</translation>
    </message>
    <message>
        <source>The client cannot start. Another user may be running it.</source>
        <translation>Клиент не может запуститься. Возможно, он запущен другим пользователем.</translation>
    </message>
    <message>
        <source>Close</source>
        <translation>Закрыть</translation>
    </message>
    <message>
        <source>Profiles</source>
        <translation>Профили</translation>
    </message>
    <message>
        <source>Resources</source>
        <translation>Ресурсы</translation>
    </message>
    <message>
        <source>Certificates</source>
        <translation>Сертификаты</translation>
    </message>
</context>
</TS>
