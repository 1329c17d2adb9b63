<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="ru_RU">
<context>
    <name>AddressField</name>
    <message>
        <source>Address does not match required format</source>
        <translation>Адрес не соответствует формату</translation>
    </message>
    <message>
        <source>Address can not be empty</source>
        <translation>Укажите адрес</translation>
    </message>
</context>
<context>
    <name>AdminCredentialsInputDialog</name>
    <message>
        <source>Please enter administrator credentials</source>
        <translation>Введите учётные данные администратора</translation>
    </message>
    <message>
        <source>Administrator password</source>
        <translation>Пароль администратора</translation>
    </message>
    <message>
        <source>Continue</source>
        <translation>Продолжить</translation>
    </message>
    <message>
        <source>Username</source>
        <translation>Имя пользователя</translation>
    </message>
    <message>
        <source>Password</source>
        <translation>Пароль</translation>
    </message>
</context>
<context>
    <name>CDPCertificatePage</name>
    <message>
        <source>Confirmation</source>
        <translation>Подтверждение</translation>
    </message>
    <message>
        <source>Do you really want to delete the selected CDP?</source>
        <translation>Удалить выбранную точку распространения?</translation>
    </message>
    <message>
        <source>Remove</source>
        <translation>Удалить</translation>
    </message>
    <message>
        <source>Add</source>
        <translation>Добавить</translation>
    </message>
    <message>
        <source>Edit</source>
        <translation>Изменить</translation>
    </message>
    <message>
        <source>Refresh</source>
        <translation>Обновить</translation>
    </message>
    <message>
        <source>Load</source>
        <translation>Загрузить</translation>
    </message>
    <message>
        <source>Import</source>
        <translation>Импортировать</translation>
    </message>
    <message>
        <source>CDP not found</source>
        <translation>Точки распространения не найдены</translation>
    </message>
    <message>
        <source>Added</source>
        <translation>Источник</translation>
    </message>
    <message>
        <source>All</source>
        <translation>Все</translation>
    </message>
    <message>
        <source>User</source>
        <translation>Пользователь</translation>
    </message>
    <message>
        <source>From certificate</source>
        <translation>Сертификат</translation>
    </message>
    <message>
        <source>Issuer</source>
        <translation>Издатель</translation>
    </message>
    <message>
        <source>URL</source>
        <translation>URL</translation>
    </message>
    <message>
        <source>CRL status</source>
        <translation>Состояние CRL</translation>
    </message>
    <message>
        <source>Are you sure want to change CDP address?</source>
        <translation>Изменить адрес точки распространения?</translation>
    </message>
    <message>
        <source>OK</source>
        <translation>ОК</translation>
    </message>
    <message>
        <source>Edit CDP</source>
        <translation>Изменение точки распространения</translation>
    </message>
    <message>
        <source>Add CDP</source>
        <translation>Добавление точки распространения</translation>
    </message>
    <message>
        <source>Save</source>
        <translation>Сохранить</translation>
    </message>
    <message>
        <source>Address already exist</source>
        <translation>Такой адрес уже есть</translation>
    </message>
</context>
<context>
    <name>CdpModel</name>
    <message>
        <source>Not specified</source>
        <translation>Не указан</translation>
    </message>
    <message>
        <source>Loading...</source>
        <translation>Загрузка...</translation>
    </message>
    <message>
        <source>Adding CDP url</source>
        <translation>Добавление точки распространения</translation>
    </message>
    <message>
        <source>Editing CDP url</source>
        <translation>Изменение точки распространения</translation>
    </message>
    <message>
        <source>It is damaged, or its root certificate is not installed</source>
        <translation>Файл повреждён, или не установлен корневой сертификат издателя</translation>
    </message>
</context>
<context>
    <name>CertImportMasterPanel</name>
    <message>
        <source>Certificate</source>
        <translation>Сертификат</translation>
    </message>
    <message>
        <source>Key container</source>
        <translation>Ключевой контейнер</translation>
    </message>
    <message>
        <source>Import</source>
        <translation>Импортировать</translation>
    </message>
    <message>
        <source>Certificate import cancellation</source>
        <translation>Отмена импорта сертификата</translation>
    </message>
    <message>
        <source>Are you sure want to cancel certificate import?</source>
        <translation>Отменить импорт сертификата?</translation>
    </message>
    <message>
        <source>Certificate import</source>
        <translation>Импорт сертификата</translation>
    </message>
</context>
<context>
    <name>CertificateModel</name>
    <message>
        <source>Private key expires in %1 day(s)</source>
        <translation>Закрытый ключ истекает через %1 дн.</translation>
    </message>
    <message>
        <source>Certificate expires in %1 day(s)</source>
        <translation>Сертификат истекает через %1 дн.</translation>
    </message>
    <message>
        <source>Remove error</source>
        <translation>Ошибка удаления</translation>
    </message>
    <message>
        <source>Cannot remove certificate(s)</source>
        <translation>Не удалось удалить сертификат</translation>
    </message>
    <message>
        <source>Certificate import</source>
        <translation>Импорт сертификата</translation>
    </message>
    <message>
        <source>Certificate successfuly imported</source>
        <translation>Сертификат импортирован</translation>
    </message>
    <message>
        <source>Root certificate successfuly imported</source>
        <translation>Корневой сертификат импортирован</translation>
    </message>
    <message>
        <source>Cannot import key pair</source>
        <translation>Не удалось импортировать ключевую пару</translation>
    </message>
    <message>
        <source>Cannot import certificate with key matching</source>
        <translation>Не удалось импортировать сертификат с привязкой ключа</translation>
    </message>
    <message>
        <source>The key will be copied to the system storage. Continue?</source>
        <translation>Ключ будет скопирован в системное хранилище. Продолжить?</translation>
    </message>
    <message>
        <source>Terminated by user</source>
        <translation>Отменено пользователем</translation>
    </message>
</context>
<context>
    <name>CertificatePanel</name>
    <message>
        <source>Certificate data</source>
        <translation>Данные сертификата</translation>
    </message>
    <message>
        <source>Subject: </source>
        <translation>Владелец: </translation>
    </message>
    <message>
        <source>Serial number: </source>
        <translation>Серийный номер: </translation>
    </message>
    <message>
        <source>Issuer: </source>
        <translation>Издатель: </translation>
    </message>
    <message>
        <source>Validity period: </source>
        <translation>Срок действия: </translation>
    </message>
    <message>
        <source>%1 - %2</source>
        <translation>%1 – %2</translation>
    </message>
    <message>
        <source>Status: </source>
        <translation>Состояние: </translation>
    </message>
    <message>
        <source>Close</source>
        <translation>Закрыть</translation>
    </message>
</context>
<context>
    <name>CertificateParamertersTab</name>
    <message>
        <source>Surname</source>
        <translation>Фамилия</translation>
    </message>
    <message>
        <source>Name middlename</source>
        <translation>Имя, отчество</translation>
    </message>
    <message>
        <source>Common name</source>
        <translation>Общее имя</translation>
    </message>
    <message>
        <source>Organization</source>
        <translation>Организация</translation>
    </message>
    <message>
        <source>Subdivision</source>
        <translation>Подразделение</translation>
    </message>
    <message>
        <source>Position</source>
        <translation>Должность</translation>
    </message>
    <message>
        <source>Country</source>
        <translation>Страна</translation>
    </message>
    <message>
        <source>Region</source>
        <translation>Регион</translation>
    </message>
    <message>
        <source>Locality</source>
        <translation>Населённый пункт</translation>
    </message>
    <message>
        <source>Street, house</source>
        <translation>Улица, дом</translation>
    </message>
    <message>
        <source>E-mail</source>
        <translation>Электронная почта</translation>
    </message>
    <message>
        <source>INN</source>
        <translation>ИНН</translation>
    </message>
    <message>
        <source>SNILS</source>
        <translation>СНИЛС</translation>
    </message>
    <message>
        <source>OGRN</source>
        <translation>ОГРН</translation>
    </message>
    <message>
        <source>ORGRNIP</source>
        <translation>ОГРНИП</translation>
    </message>
    <message>
        <source>Please fill in all the required fields. Note that the data in all the fields 
must be official without abbreviations</source>
        <translation>Заполните все обязательные поля. Указывайте данные
как в официальных документах, без сокращений</translation>
    </message>
    <message>
        <source>Subejct type</source>
        <translation>Тип владельца</translation>
    </message>
    <message>
        <source>Arbitrary type</source>
        <translation>Произвольный</translation>
    </message>
    <message>
        <source>Natural person</source>
        <translation>Физическое лицо</translation>
    </message>
    <message>
        <source>Natural person with power of attorney from judical person</source>
        <translation>Физическое лицо по доверенности юридического лица</translation>
    </message>
    <message>
        <source>Individual entrepreneur</source>
        <translation>Индивидуальный предприниматель</translation>
    </message>
    <message>
        <source>Judical person</source>
        <translation>Юридическое лицо</translation>
    </message>
    <message>
        <source>Name</source>
        <translation>Имя, отчество</translation>
    </message>
    <message>
        <source>00 and %1 digits</source>
        <translation>00 и ещё %1 цифр</translation>
    </message>
    <message>
        <source>%1 digits</source>
        <translation>Должно быть %1 цифр</translation>
    </message>
    <message>
        <source>OGRNIP</source>
        <translation>ОГРНИП</translation>
    </message>
</context>
<context>
    <name>CertificateSelectionTab</name>
    <message>
        <source>Filename</source>
        <translation>Имя файла</translation>
    </message>
    <message>
        <source>View</source>
        <translation>Обзор</translation>
    </message>
    <message>
        <source>PKCS#7 (.p7b) files may contain more than one certificate</source>
        <translation>Файл PKCS#7 (.p7b) может содержать несколько сертификатов</translation>
    </message>
</context>
<context>
    <name>CertificateSettingsTab</name>
    <message>
        <source>User certificates</source>
        <translation>Пользовательские сертификаты</translation>
    </message>
    <message>
        <source>Warn about expiration in</source>
        <translation>Предупреждать об истечении срока за</translation>
    </message>
    <message>
        <source>days</source>
        <translation>дн.</translation>
    </message>
    <message>
        <source>Request about adding other server certificates</source>
        <translation>Спрашивать о добавлении других серверных сертификатов</translation>
    </message>
    <message>
        <source>Private key</source>
        <translation>Закрытый ключ</translation>
    </message>
    <message>
        <source>CRL parametrs</source>
        <translation>Списки отозванных сертификатов (CRL)</translation>
    </message>
    <message>
        <source>Verify the authenticity of certificates</source>
        <translation>Проверять сертификаты по CRL</translation>
    </message>
    <message>
        <source>Information</source>
        <translation>Информация</translation>
    </message>
    <message>
        <source>Disabling CRL checking will reduce the security level. Continue?</source>
        <translation>Без проверки по CRL уровень безопасности снизится. Продолжить?</translation>
    </message>
    <message>
        <source>OK</source>
        <translation>ОК</translation>
    </message>
    <message>
        <source>Block work when CRL expires after</source>
        <translation>Блокировать подключения, если CRL просрочен более чем на</translation>
    </message>
    <message>
        <source>Automatic CRL loading</source>
        <translation>Загружать CRL автоматически</translation>
    </message>
    <message>
        <source>CRL loading frequency</source>
        <translation>Периодичность загрузки CRL</translation>
    </message>
    <message>
        <source>hours</source>
        <translation>ч</translation>
    </message>
</context>
<context>
    <name>CertificateWindow</name>
    <message>
        <source>Apply</source>
        <translation>Применить</translation>
    </message>
</context>
<context>
    <name>CertificatesPage</name>
    <message>
        <source>User</source>
        <translation>Пользовательские</translation>
    </message>
    <message>
        <source>Server</source>
        <translation>Серверные</translation>
    </message>
    <message>
        <source>Root</source>
        <translation>Корневые</translation>
    </message>
    <message>
        <source>CDP</source>
        <translation>Точки распространения CRL</translation>
    </message>
</context>
<context>
    <name>CertificatesTab</name>
    <message>
        <source>Removing a certificate</source>
        <translation>Удаление сертификата</translation>
    </message>
    <message>
        <source>Are you sure you want to delete the selected certificate?</source>
        <translation>Удалить выбранный сертификат?</translation>
    </message>
    <message>
        <source>Request</source>
        <translation>Запросить</translation>
    </message>
    <message>
        <source>Refresh</source>
        <translation>Обновить</translation>
    </message>
    <message>
        <source>Import</source>
        <translation>Импортировать</translation>
    </message>
    <message>
        <source>Delete</source>
        <translation>Удалить</translation>
    </message>
    <message>
        <source>User certificates not found</source>
        <translation>Пользовательские сертификаты не найдены</translation>
    </message>
    <message>
        <source>Root certificates not found</source>
        <translation>Корневые сертификаты не найдены</translation>
    </message>
    <message>
        <source>Server certificates not found</source>
        <translation>Серверные сертификаты не найдены</translation>
    </message>
    <message>
        <source>Issued to</source>
        <translation>Кому выдан</translation>
    </message>
    <message>
        <source>Status</source>
        <translation>Состояние</translation>
    </message>
    <message>
        <source>Status CRL</source>
        <translation>Состояние CRL</translation>
    </message>
    <message>
        <source>Certificate import</source>
        <translation>Импорт сертификата</translation>
    </message>
    <message>
        <source>Certificate imported. Its root certificate is not installed. Would you like to import root certificate?</source>
        <translation>Сертификат импортирован. Его корневой сертификат не установлен. Импортировать корневой сертификат?</translation>
    </message>
    <message>
        <source>Certificate imported. Found root certificate in file &quot;%1&quot;, import it?</source>
        <translation>Сертификат импортирован. В файле «%1» найден корневой сертификат. Импортировать его?</translation>
    </message>
    <message>
        <source>Root certificate import</source>
        <translation>Импорт корневого сертификата</translation>
    </message>
    <message>
        <source>Wrong root certificate selected. Select another?</source>
        <translation>Выбран не тот корневой сертификат. Выбрать другой?</translation>
    </message>
    <message>
        <source>Yes</source>
        <translation>Да</translation>
    </message>
    <message>
        <source>No</source>
        <translation>Нет</translation>
    </message>
    <message>
        <source>Missing certificate: %1</source>
        <translation>Не хватает сертификата: %1</translation>
    </message>
    <message>
        <source>It will be deleted for all users of this computer. Without it, they may be unable to connect.</source>
        <translation>Он будет удалён у всех пользователей этого компьютера. Без него они, возможно, не смогут подключиться.</translation>
    </message>
</context>
<context>
    <name>ChooseAccessServerDialog</name>
    <message>
        <source>Establishing a connection</source>
        <translation>Установление соединения</translation>
    </message>
    <message>
        <source>Connect</source>
        <translation>Подключиться</translation>
    </message>
    <message>
        <source>Close</source>
        <translation>Закрыть</translation>
    </message>
    <message>
        <source>The profile contains several servers to connect. Please select the one you want:</source>
        <translation>В профиле несколько серверов для подключения. Выберите нужный:</translation>
    </message>
    <message>
        <source>Server</source>
        <translation>Сервер</translation>
    </message>
</context>
<context>
    <name>ConfigurationSettingsTab</name>
    <message>
        <source>Exportation</source>
        <translation>Экспорт</translation>
    </message>
    <message>
        <source>Exported data</source>
        <translation>Что экспортировать</translation>
    </message>
    <message>
        <source>Export</source>
        <translation>Экспортировать</translation>
    </message>
    <message>
        <source>All</source>
        <translation>Всё</translation>
    </message>
    <message>
        <source>Only AS profiles</source>
        <translation>Только профили сервера доступа</translation>
    </message>
    <message>
        <source>Only resources</source>
        <translation>Только ресурсы</translation>
    </message>
    <message>
        <source>Export certificates</source>
        <translation>Сертификаты</translation>
    </message>
    <message>
        <source>Importation</source>
        <translation>Импорт</translation>
    </message>
    <message>
        <source>Import</source>
        <translation>Импортировать</translation>
    </message>
</context>
<context>
    <name>ConfirmationWindow</name>
    <message>
        <source>Confirmation</source>
        <translation>Подтверждение</translation>
    </message>
    <message>
        <source>Yes</source>
        <translation>Да</translation>
    </message>
    <message>
        <source>No</source>
        <translation>Нет</translation>
    </message>
</context>
<context>
    <name>CrlPanel</name>
    <message>
        <source>CRL data</source>
        <translation>Данные CRL</translation>
    </message>
    <message>
        <source>CDP: </source>
        <translation>Точка распространения: </translation>
    </message>
    <message>
        <source>Issuer: </source>
        <translation>Издатель: </translation>
    </message>
    <message>
        <source>Validity period: </source>
        <translation>Срок действия: </translation>
    </message>
    <message>
        <source>Close</source>
        <translation>Закрыть</translation>
    </message>
</context>
<context>
    <name>CryptoVendorTab</name>
    <message>
        <source>Cryptographic Service Provider</source>
        <translation>Тип запроса</translation>
    </message>
    <message>
        <source>Request type</source>
        <translation>Тип запроса</translation>
    </message>
    <message>
        <source>Request for access server 3.X (AS 3.X)</source>
        <translation>Для сервера доступа 3.X (СД 3.X)</translation>
    </message>
    <message>
        <source>Request for access server 4.X (AS 4.X or CA)</source>
        <translation>Для сервера доступа 4.X (СД 4.X или УЦ)</translation>
    </message>
    <message>
        <source>Keys using</source>
        <translation>Назначение ключа</translation>
    </message>
    <message>
        <source>Standard set</source>
        <translation>Стандартный набор</translation>
    </message>
    <message>
        <source>Extended set</source>
        <translation>Расширенный набор</translation>
    </message>
</context>
<context>
    <name>CustomPasswordDialog</name>
    <message>
        <source>Password</source>
        <translation>Пароль</translation>
    </message>
    <message>
        <source>Confirm password</source>
        <translation>Подтверждение пароля</translation>
    </message>
    <message>
        <source>Password requirements</source>
        <translation>Требования к паролю</translation>
    </message>
    <message>
        <source>Password must contain characters from the following categories:</source>
        <translation>Пароль должен содержать символы следующих категорий:</translation>
    </message>
    <message>
        <source>uppercase Latin letter</source>
        <translation>прописная латинская буква</translation>
    </message>
    <message>
        <source>lowercase Latin letter</source>
        <translation>строчная латинская буква</translation>
    </message>
    <message>
        <source>digit</source>
        <translation>цифра</translation>
    </message>
    <message>
        <source>special character from the list</source>
        <translation>специальный символ из списка</translation>
    </message>
    <message>
        <source>Save password</source>
        <translation>Сохранить пароль</translation>
    </message>
    <message>
        <source>At least %1 characters</source>
        <translation>Не менее %1 символов</translation>
    </message>
    <message>
        <source>No spaces</source>
        <translation>Без пробелов</translation>
    </message>
    <message>
        <source>Not allowed: %1</source>
        <translation>Недопустимый символ: %1</translation>
    </message>
    <message>
        <source>special character</source>
        <translation>специальный символ</translation>
    </message>
    <message>
        <source>Still missing: %1</source>
        <translation>Не хватает: %1</translation>
    </message>
    <message>
        <source>At most %1 characters</source>
        <translation>Не более %1 символов</translation>
    </message>
</context>
<context>
    <name>CustomPasswordDialogTls</name>
    <message>
        <source>Key container password</source>
        <translation>Пароль ключевого контейнера</translation>
    </message>
    <message>
        <source>Enter password for key container</source>
        <translation>Введите пароль ключевого контейнера</translation>
    </message>
    <message>
        <source>Password</source>
        <translation>Пароль</translation>
    </message>
    <message>
        <source>Save password</source>
        <translation>Сохранить пароль</translation>
    </message>
    <message>
        <source>&quot;%1&quot;</source>
        <translation>«%1»</translation>
    </message>
</context>
<context>
    <name>DataCheckTab</name>
    <message>
        <source>Check the specified data and click &quot;Create&quot;. 
To modify the data, click &quot;Back&quot;</source>
        <translation>Проверьте данные и нажмите «Создать». 
Чтобы изменить их, нажмите «Назад»</translation>
    </message>
</context>
<context>
    <name>Entropy</name>
    <message>
        <source>Warning</source>
        <translation>Предупреждение</translation>
    </message>
    <message>
        <source>Failed to determine parameters of the display. Entropy collecting module may be displayed incorrectly</source>
        <translation>Не удалось определить параметры экрана. Модуль накопления энтропии может отображаться неправильно</translation>
    </message>
    <message>
        <source>Entropy generation failed</source>
        <translation>Ошибка накопления энтропии</translation>
    </message>
    <message>
        <source>Failed to update entropy seed</source>
        <translation>Не удалось обновить энтропию</translation>
    </message>
</context>
<context>
    <name>EntropyDialog</name>
    <message>
        <source>Entropy accumulation</source>
        <translation>Накопление энтропии</translation>
    </message>
    <message>
        <source>Cancel</source>
        <translation>Отмена</translation>
    </message>
    <message>
        <source>Point the mouse cursor at the target and press left button</source>
        <translation>Наведите указатель мыши на мишень и нажмите левую кнопку</translation>
    </message>
    <message>
        <source>Your clicks make your keys impossible to guess. Without a mouse, type any letters instead.</source>
        <translation>Ваши нажатия делают ключи непредсказуемыми. Без мыши набирайте вместо этого любые буквы.</translation>
    </message>
</context>
<context>
    <name>ExtendedKeyAssignmentTab</name>
    <message>
        <source>Key appointment</source>
        <translation>Назначение ключа</translation>
    </message>
    <message>
        <source>Electronic signature</source>
        <translation>Электронная подпись</translation>
    </message>
    <message>
        <source>Non-repudiation</source>
        <translation>Неотказуемость</translation>
    </message>
    <message>
        <source>Key encryption</source>
        <translation>Шифрование ключей</translation>
    </message>
    <message>
        <source>Data encryption</source>
        <translation>Шифрование данных</translation>
    </message>
    <message>
        <source>Key negotiation</source>
        <translation>Согласование ключей</translation>
    </message>
    <message>
        <source>Certificate Signature Verification</source>
        <translation>Проверка подписи сертификатов</translation>
    </message>
    <message>
        <source>CRL signature verification</source>
        <translation>Проверка подписи CRL</translation>
    </message>
    <message>
        <source>Encryption in key agreement</source>
        <translation>Зашифрование при согласовании ключей</translation>
    </message>
    <message>
        <source>Decryption in key agreement</source>
        <translation>Расшифрование при согласовании ключей</translation>
    </message>
    <message>
        <source>Extended key usage</source>
        <translation>Расширенное назначение ключа</translation>
    </message>
    <message>
        <source>Server authentication</source>
        <translation>Проверка подлинности сервера</translation>
    </message>
    <message>
        <source>Client authentication</source>
        <translation>Проверка подлинности клиента</translation>
    </message>
    <message>
        <source>EDS of software components</source>
        <translation>ЭП программных компонентов</translation>
    </message>
    <message>
        <source>Email protection</source>
        <translation>Защита электронной почты</translation>
    </message>
    <message>
        <source>Signing trusted time stamps</source>
        <translation>Подпись меток доверенного времени</translation>
    </message>
    <message>
        <source>Signing OCSP responses</source>
        <translation>Подпись ответов OCSP</translation>
    </message>
    <message>
        <source>On</source>
        <translation>Включено</translation>
    </message>
</context>
<context>
    <name>GeneralSettingsTab</name>
    <message>
        <source>Launch mode</source>
        <translation>Запуск</translation>
    </message>
    <message>
        <source>At system start</source>
        <translation>Запускать при входе в систему</translation>
    </message>
    <message>
        <source>Minimize to system tray at startup</source>
        <translation>При запуске сворачивать в область уведомлений</translation>
    </message>
    <message>
        <source>Confirmation</source>
        <translation>Подтверждение</translation>
    </message>
    <message>
        <source>Confirm reset connections</source>
        <translation>Подтверждать разрыв соединений</translation>
    </message>
</context>
<context>
    <name>GetDefaultUserCertificateDialog</name>
    <message>
        <source>Choose default certificate</source>
        <translation>Выбор сертификата по умолчанию</translation>
    </message>
    <message>
        <source>Certificates</source>
        <translation>Сертификаты</translation>
    </message>
    <message>
        <source> (until %1)</source>
        <translation> (до %1)</translation>
    </message>
    <message>
        <source>Issued to: </source>
        <translation>Издатель: </translation>
    </message>
</context>
<context>
    <name>GetUserCertificateDialog</name>
    <message>
        <source>Choose certificate</source>
        <translation>Выбор сертификата</translation>
    </message>
    <message>
        <source>Choose certificate for connect to the secured resource</source>
        <translation>Выберите сертификат для подключения к защищённому ресурсу</translation>
    </message>
    <message>
        <source>Valid until %1</source>
        <translation>Действителен до %1</translation>
    </message>
    <message>
        <source>&quot;%1&quot;</source>
        <translation>«%1»</translation>
    </message>
</context>
<context>
    <name>ImportResult</name>
    <message>
        <source>Error</source>
        <translation>Ошибка</translation>
    </message>
    <message>
        <source>Information</source>
        <translation>Информация</translation>
    </message>
    <message>
        <source>You must add the certificate to the profile or change the authentication type</source>
        <translation>Добавьте в профиль сертификат или измените тип аутентификации</translation>
    </message>
    <message>
        <source>You must fill key information in profile</source>
        <translation>Укажите в профиле сведения о ключе</translation>
    </message>
    <message>
        <source>Profile has been imported</source>
        <translation>Профиль импортирован</translation>
    </message>
    <message>
        <source>Confirmation</source>
        <translation>Подтверждение</translation>
    </message>
    <message>
        <source>Would you like to try to connect using an imported profile?</source>
        <translation>Попробовать подключиться с импортированным профилем?</translation>
    </message>
    <message>
        <source>Connect</source>
        <translation>Подключиться</translation>
    </message>
    <message>
        <source>Skip</source>
        <translation>Пропустить</translation>
    </message>
</context>
<context>
    <name>KeyContainerSelectionTab</name>
    <message>
        <source>Container source</source>
        <translation>Источник ключа</translation>
    </message>
    <message>
        <source>File system</source>
        <translation>Файловая система</translation>
    </message>
    <message>
        <source>Storage</source>
        <translation>Хранилище</translation>
    </message>
    <message>
        <source>Where is the private key?</source>
        <translation>Где находится закрытый ключ?</translation>
    </message>
    <message>
        <source>Filename</source>
        <translation>Имя файла</translation>
    </message>
    <message>
        <source>View</source>
        <translation>Обзор</translation>
    </message>
    <message>
        <source>Refresh</source>
        <translation>Обновить</translation>
    </message>
    <message>
        <source>Select key storage</source>
        <translation>Выберите хранилище ключей</translation>
    </message>
    <message>
        <source>Error</source>
        <translation>Ошибка</translation>
    </message>
    <message>
        <source>Failed to get list of key containers</source>
        <translation>Не удалось получить список ключевых контейнеров</translation>
    </message>
    <message>
        <source>List of containers</source>
        <translation>Список контейнеров</translation>
    </message>
    <message>
        <source>No Data</source>
        <translation>Нет данных</translation>
    </message>
    <message>
        <source>Container</source>
        <translation>Контейнер</translation>
    </message>
</context>
<context>
    <name>KeyContainerTab</name>
    <message>
        <source>Key container name</source>
        <translation>Имя ключевого контейнера</translation>
    </message>
    <message>
        <source>Algorithm</source>
        <translation>Алгоритм</translation>
    </message>
    <message>
        <source>Request file name</source>
        <translation>Имя файла запроса</translation>
    </message>
    <message>
        <source>Name of the printable request form</source>
        <translation>Печатная форма запроса</translation>
    </message>
    <message>
        <source>Request file format</source>
        <translation>Формат файла запроса</translation>
    </message>
    <message>
        <source>Request file</source>
        <translation>Файл запроса</translation>
    </message>
    <message>
        <source>Set the request file and key container parameters</source>
        <translation>Задайте параметры файла запроса и ключевого контейнера</translation>
    </message>
    <message>
        <source>Key store</source>
        <translation>Хранилище ключей</translation>
    </message>
    <message>
        <source>Refresh</source>
        <translation>Обновить</translation>
    </message>
    <message>
        <source>Overview</source>
        <translation>Обзор</translation>
    </message>
    <message>
        <source>A file with the same name already exists!</source>
        <translation>Файл с таким именем уже существует!</translation>
    </message>
    <message>
        <source>Base64</source>
        <translation>Base64</translation>
    </message>
    <message>
        <source>Binary data</source>
        <translation>Двоичные данные</translation>
    </message>
    <message>
        <source>Certificate request form</source>
        <translation>Печатная форма запроса</translation>
    </message>
    <message>
        <source>Prepare a certificate request form</source>
        <translation>Подготовить печатную форму запроса</translation>
    </message>
    <message>
        <source>Select key storage</source>
        <translation>Выберите хранилище ключей</translation>
    </message>
</context>
<context>
    <name>KeyStoragePanel</name>
    <message>
        <source>Error</source>
        <translation>Ошибка</translation>
    </message>
    <message>
        <source>Failed to get list of key containers</source>
        <translation>Не удалось получить список ключевых контейнеров</translation>
    </message>
    <message>
        <source>Error decrypting the key with the specified password. The wrong password or key container may have been selected.</source>
        <translation>Не удалось расшифровать ключ с указанным паролем. Возможно, введён неверный пароль или выбран не тот ключевой контейнер.</translation>
    </message>
    <message>
        <source>Key container</source>
        <translation>Ключевой контейнер</translation>
    </message>
    <message>
        <source>Storage type</source>
        <translation>Тип хранилища</translation>
    </message>
    <message>
        <source>Select key storage</source>
        <translation>Выберите хранилище ключей</translation>
    </message>
    <message>
        <source>Refresh</source>
        <translation>Обновить</translation>
    </message>
    <message>
        <source>List of containers</source>
        <translation>Список контейнеров</translation>
    </message>
    <message>
        <source>No Data</source>
        <translation>Нет данных</translation>
    </message>
    <message>
        <source>Container</source>
        <translation>Контейнер</translation>
    </message>
    <message>
        <source>Choose</source>
        <translation>Выбрать</translation>
    </message>
    <message>
        <source>Attention!</source>
        <translation>Внимание!</translation>
    </message>
    <message>
        <source>The key will be copied to the system storage. Continue?</source>
        <translation>Ключ будет скопирован в системное хранилище. Продолжить?</translation>
    </message>
    <message>
        <source>Yes</source>
        <translation>Да</translation>
    </message>
    <message>
        <source>No</source>
        <translation>Нет</translation>
    </message>
    <message>
        <source>Continue</source>
        <translation>Продолжить</translation>
    </message>
    <message>
        <source>Enter password for key container</source>
        <translation>Введите пароль ключевого контейнера</translation>
    </message>
</context>
<context>
    <name>Lock</name>
    <message>
        <source>Lock settings</source>
        <translation>Заблокировать настройки</translation>
    </message>
    <message>
        <source>Unlock settings</source>
        <translation>Разблокировать настройки</translation>
    </message>
    <message>
        <source>Click the lock to make changes</source>
        <translation>Нажмите на замок, чтобы изменить настройки</translation>
    </message>
    <message>
        <source>Click the lock to prevent further changes</source>
        <translation>Нажмите на замок, чтобы запретить изменения</translation>
    </message>
</context>
<context>
    <name>Notifications</name>
    <message>
        <source>Information</source>
        <translation>Информация</translation>
    </message>
    <message>
        <source>Warning</source>
        <translation>Предупреждение</translation>
    </message>
    <message>
        <source>Error</source>
        <translation>Ошибка</translation>
    </message>
    <message>
        <source>CRL</source>
        <translation>Списки отозванных сертификатов</translation>
    </message>
    <message>
        <source>Connecting</source>
        <translation>Подключение</translation>
    </message>
    <message>
        <source>Connecting to</source>
        <translation>Подключение к</translation>
    </message>
    <message>
        <source>Default profile changed</source>
        <translation>Профиль по умолчанию изменён</translation>
    </message>
    <message>
        <source>Adding profile</source>
        <translation>Добавление профиля</translation>
    </message>
    <message>
        <source>Profile name is already in use</source>
        <translation>Профиль с таким именем уже существует</translation>
    </message>
</context>
<context>
    <name>OneTimePasswordDialog</name>
    <message>
        <source>Two-factor authentification</source>
        <translation>Двухфакторная аутентификация</translation>
    </message>
    <message>
        <source>Send</source>
        <translation>Отправить</translation>
    </message>
    <message>
        <source>Enter one time code for two-factor authentication</source>
        <translation>Введите одноразовый код двухфакторной аутентификации</translation>
    </message>
    <message>
        <source>Authentification code</source>
        <translation>Код аутентификации</translation>
    </message>
</context>
<context>
    <name>PagingBar</name>
    <message>
        <source>Back</source>
        <translation>Назад</translation>
    </message>
    <message>
        <source>Forward</source>
        <translation>Вперёд</translation>
    </message>
    <message>
        <source> of </source>
        <translation> из </translation>
    </message>
    <message>
        <source>Qty: </source>
        <translation>Строк: </translation>
    </message>
    <message>
        <source>Rows on a page</source>
        <translation>Строк на странице</translation>
    </message>
</context>
<context>
    <name>PanelFooter</name>
    <message>
        <source>Cancel</source>
        <translation>Отмена</translation>
    </message>
</context>
<context>
    <name>PasswordField</name>
    <message>
        <source>Wrong password. Attempts left:</source>
        <translation>Неверный пароль. Осталось попыток:</translation>
    </message>
</context>
<context>
    <name>PinDialog</name>
    <message>
        <source>Enter PIN</source>
        <translation>Введите PIN-код</translation>
    </message>
    <message>
        <source>PIN</source>
        <translation>PIN-код</translation>
    </message>
    <message>
        <source>Continue</source>
        <translation>Продолжить</translation>
    </message>
    <message>
        <source>Key storage</source>
        <translation>Хранилище ключей</translation>
    </message>
</context>
<context>
    <name>PopUp</name>
    <message>
        <source>Kavrel Velt Client</source>
        <translation>Kavrel Velt Client</translation>
    </message>
</context>
<context>
    <name>PortField</name>
    <message>
        <source>Port number %1 is not allowed</source>
        <translation>Порт %1 недопустим</translation>
    </message>
    <message>
        <source>Port number can not be empty</source>
        <translation>Укажите номер порта</translation>
    </message>
    <message>
        <source>Value in range from 1024 to 65535 (except 6432, 15432 and 18080) or 443</source>
        <translation>От 1024 до 65535 (кроме 6432, 15432 и 18080) или 443</translation>
    </message>
</context>
<context>
    <name>ProfilePanel</name>
    <message>
        <source>Create profile</source>
        <translation>Создание профиля</translation>
    </message>
    <message>
        <source>Edit profile</source>
        <translation>Изменение профиля</translation>
    </message>
    <message>
        <source>Valid until %1</source>
        <translation>Действителен до %1</translation>
    </message>
    <message>
        <source>Use as default</source>
        <translation>По умолчанию</translation>
    </message>
    <message>
        <source>Name</source>
        <translation>Имя</translation>
    </message>
    <message>
        <source>Field must not be empty</source>
        <translation>Поле не должно быть пустым</translation>
    </message>
    <message>
        <source>Authentication type</source>
        <translation>Тип аутентификации</translation>
    </message>
    <message>
        <source>Certificate</source>
        <translation>Сертификат</translation>
    </message>
    <message>
        <source>Login/password</source>
        <translation>Логин/пароль</translation>
    </message>
    <message>
        <source>Protocol type</source>
        <translation>Тип протокола</translation>
    </message>
    <message>
        <source>Clear</source>
        <translation>Очистить</translation>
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
        <source>Password</source>
        <translation>Пароль</translation>
    </message>
    <message>
        <source>Create</source>
        <translation>Создать</translation>
    </message>
    <message>
        <source>Save</source>
        <translation>Сохранить</translation>
    </message>
    <message>
        <source>The password and PIN of its key will be saved, too</source>
        <translation>Пароль и PIN-код ключа тоже будут сохранены</translation>
    </message>
    <message>
        <source>The password of its key will be saved, too</source>
        <translation>Пароль ключа тоже будет сохранён</translation>
    </message>
    <message>
        <source>Its saved passwords will be deleted, too</source>
        <translation>Сохранённые пароли профиля тоже будут удалены</translation>
    </message>
</context>
<context>
    <name>ProfilesModel</name>
    <message>
        <source>Profile saving</source>
        <translation>Сохранение профиля</translation>
    </message>
    <message>
        <source>Cannot save profile</source>
        <translation>Не удалось сохранить профиль</translation>
    </message>
    <message>
        <source>Default profile</source>
        <translation>Профиль по умолчанию</translation>
    </message>
    <message>
        <source>Profile deleting</source>
        <translation>Удаление профиля</translation>
    </message>
    <message>
        <source>Invalid profile index</source>
        <translation>Такого профиля нет</translation>
    </message>
    <message>
        <source>Profile has been deleted</source>
        <translation>Профиль удалён</translation>
    </message>
    <message>
        <source>Failed to delete passwords</source>
        <translation>Не удалось удалить пароли</translation>
    </message>
    <message>
        <source>Failed to delete password</source>
        <translation>Не удалось удалить пароль</translation>
    </message>
    <message>
        <source>Success</source>
        <translation>Готово</translation>
    </message>
    <message>
        <source>Deleting passwords has been successfully done</source>
        <translation>Пароли удалены</translation>
    </message>
    <message>
        <source>Deleting password has been successfully done</source>
        <translation>Пароль удалён</translation>
    </message>
    <message>
        <source>The address %1 has not been saved.

%2

Try again?</source>
        <translation>Адрес %1 не сохранён.

%2

Повторить попытку?</translation>
    </message>
</context>
<context>
    <name>ProfilesPage</name>
    <message>
        <source>Connecting to server</source>
        <translation>Подключение к серверу</translation>
    </message>
    <message>
        <source>The profile has no addresses defined to establish connection with server</source>
        <translation>В профиле не заданы адреса для подключения к серверу</translation>
    </message>
    <message>
        <source>Information</source>
        <translation>Информация</translation>
    </message>
    <message>
        <source>This profile is already connected</source>
        <translation>Этот профиль уже подключён</translation>
    </message>
    <message>
        <source>Attention</source>
        <translation>Внимание</translation>
    </message>
    <message>
        <source>The current connection will be terminated. Continue the operation?</source>
        <translation>Текущее соединение будет разорвано. Продолжить?</translation>
    </message>
    <message>
        <source>Continue</source>
        <translation>Продолжить</translation>
    </message>
    <message>
        <source>Connecting</source>
        <translation>Подключение</translation>
    </message>
    <message>
        <source>Action canceled by user</source>
        <translation>Действие отменено пользователем</translation>
    </message>
    <message>
        <source>A connection has been established using the selected profile. Profile editing is prohibited</source>
        <translation>Выбранный профиль подключён. Изменить его сейчас нельзя</translation>
    </message>
    <message>
        <source>Error</source>
        <translation>Ошибка</translation>
    </message>
    <message>
        <source>Unable to delete the connected profile</source>
        <translation>Нельзя удалить подключённый профиль</translation>
    </message>
    <message>
        <source>Deleting profile</source>
        <translation>Удаление профиля</translation>
    </message>
    <message>
        <source>Are you sure you want to delete the selected profile?</source>
        <translation>Вы уверены, что хотите удалить выбранный профиль?</translation>
    </message>
    <message>
        <source>Set profile &quot;%1&quot; as default?</source>
        <translation>Сделать профиль «%1» профилем по умолчанию?</translation>
    </message>
    <message>
        <source>Unset profile &quot;%1&quot; as default?</source>
        <translation>Снять с профиля «%1» отметку «По умолчанию»?</translation>
    </message>
    <message>
        <source>Set profile &quot;%1&quot; as default instead of profile &quot;%2&quot;?</source>
        <translation>Сделать профилем по умолчанию «%1» вместо «%2»?</translation>
    </message>
    <message>
        <source>Unset</source>
        <translation>Снять отметку</translation>
    </message>
    <message>
        <source>Set</source>
        <translation>Назначить</translation>
    </message>
    <message>
        <source>%1 (*.apcfg *.ts4)</source>
        <translation>%1 (*.apcfg *.ts4)</translation>
    </message>
    <message>
        <source>Configuration files</source>
        <translation>Файлы конфигурации</translation>
    </message>
    <message>
        <source>Connect</source>
        <translation>Подключить</translation>
    </message>
    <message>
        <source>Disconnect</source>
        <translation>Отключить</translation>
    </message>
    <message>
        <source>Add</source>
        <translation>Добавить</translation>
    </message>
    <message>
        <source>Edit</source>
        <translation>Изменить</translation>
    </message>
    <message>
        <source>Delete</source>
        <translation>Удалить</translation>
    </message>
    <message>
        <source>Import</source>
        <translation>Импортировать</translation>
    </message>
    <message>
        <source>Refresh</source>
        <translation>Обновить</translation>
    </message>
    <message>
        <source>Set default profile</source>
        <translation>Назначить профилем по умолчанию</translation>
    </message>
    <message>
        <source>Delete saved passwords</source>
        <translation>Удалить сохранённые пароли</translation>
    </message>
    <message>
        <source>Delete profile saved password</source>
        <translation>Удалить пароль профиля</translation>
    </message>
    <message>
        <source>Would you like to delete saved password for profile &quot;%1&quot;?</source>
        <translation>Удалить сохранённый пароль профиля «%1»?</translation>
    </message>
    <message>
        <source>Delete all saved passwords</source>
        <translation>Удалить все пароли</translation>
    </message>
    <message>
        <source>Would you like to delete all saved passwords?</source>
        <translation>Удалить все сохранённые пароли?</translation>
    </message>
    <message>
        <source>No Data</source>
        <translation>Нет данных</translation>
    </message>
    <message>
        <source>Name</source>
        <translation>Имя</translation>
    </message>
    <message>
        <source>Address</source>
        <translation>Адрес</translation>
    </message>
    <message>
        <source>State</source>
        <translation>Состояние</translation>
    </message>
    <message>
        <source>Cert</source>
        <translation>Сертификат</translation>
    </message>
    <message>
        <source>Server selecting</source>
        <translation>Выбор сервера</translation>
    </message>
    <message>
        <source>Default profile</source>
        <translation>Профиль по умолчанию</translation>
    </message>
    <message>
        <source>Import a profile</source>
        <translation>Импортировать профиль</translation>
    </message>
    <message>
        <source>Add a profile</source>
        <translation>Добавить профиль</translation>
    </message>
    <message>
        <source>Its saved passwords will be deleted, too.</source>
        <translation>Сохранённые пароли профиля тоже будут удалены.</translation>
    </message>
</context>
<context>
    <name>ProgramWindow</name>
    <message>
        <source>Close</source>
        <translation>Закрыть</translation>
    </message>
    <message>
        <source>Delete</source>
        <translation>Удалить</translation>
    </message>
    <message>
        <source>Trelwick</source>
        <translation>Trelwick</translation>
    </message>
    <message>
        <source>About program</source>
        <translation>О программе</translation>
    </message>
</context>
<context>
    <name>Protection</name>
    <message>
        <source>Connecting to %1</source>
        <translation>Подключение к «%1»</translation>
    </message>
    <message>
        <source>Connected to %1</source>
        <translation>Подключено: %1</translation>
    </message>
    <message>
        <source>Disconnecting from %1</source>
        <translation>Отключение от «%1»</translation>
    </message>
    <message>
        <source>Reconnecting to %1</source>
        <translation>Повторное подключение к «%1»</translation>
    </message>
    <message>
        <source>Not connected</source>
        <translation>Не подключено</translation>
    </message>
    <message>
        <source>Cancel</source>
        <translation>Отмена</translation>
    </message>
    <message>
        <source>Close</source>
        <translation>Закрыть</translation>
    </message>
    <message>
        <source>The connection has ended</source>
        <translation>Соединение завершено</translation>
    </message>
</context>
<context>
    <name>ProxyCredentialsInputDialog</name>
    <message>
        <source>External proxy credentials</source>
        <translation>Учётные данные внешнего прокси</translation>
    </message>
    <message>
        <source>Enter external proxy creditentials</source>
        <translation>Введите учётные данные внешнего прокси-сервера</translation>
    </message>
    <message>
        <source>Domain</source>
        <translation>Домен</translation>
    </message>
    <message>
        <source>Login</source>
        <translation>Логин</translation>
    </message>
    <message>
        <source>Password</source>
        <translation>Пароль</translation>
    </message>
    <message>
        <source>Cache credentials</source>
        <translation>Запомнить учётные данные</translation>
    </message>
</context>
<context>
    <name>ProxySettingsTab</name>
    <message>
        <source>Detect proxy settings automatically</source>
        <translation>Определять параметры прокси-сервера автоматически</translation>
    </message>
    <message>
        <source>Connect through an external proxy server</source>
        <translation>Подключаться через внешний прокси-сервер</translation>
    </message>
    <message>
        <source>Address</source>
        <translation>Адрес</translation>
    </message>
    <message>
        <source>Value does not match required format</source>
        <translation>Значение не соответствует формату</translation>
    </message>
    <message>
        <source>Address can not be empty</source>
        <translation>Укажите адрес</translation>
    </message>
    <message>
        <source>Port</source>
        <translation>Порт</translation>
    </message>
    <message>
        <source>Value in range from 1 to 65535</source>
        <translation>Число от 1 до 65535</translation>
    </message>
    <message>
        <source>Exceptions</source>
        <translation>Исключения</translation>
    </message>
    <message>
        <source>Addresses that are not connected through a proxy-server (separated by symbol &quot;;&quot;)</source>
        <translation>Адреса, для которых прокси-сервер не используется (через «;»)</translation>
    </message>
    <message>
        <source>Authentication</source>
        <translation>Аутентификация</translation>
    </message>
    <message>
        <source>Authentication method</source>
        <translation>Способ аутентификации</translation>
    </message>
    <message>
        <source>Automatic</source>
        <translation>Автоматически</translation>
    </message>
    <message>
        <source>No authentication</source>
        <translation>Без аутентификации</translation>
    </message>
    <message>
        <source>Use the data of the current system user</source>
        <translation>Использовать данные текущего пользователя системы</translation>
    </message>
    <message>
        <source>Domain</source>
        <translation>Домен</translation>
    </message>
    <message>
        <source>Account</source>
        <translation>Учётная запись</translation>
    </message>
    <message>
        <source>Password</source>
        <translation>Пароль</translation>
    </message>
    <message>
        <source>Reset saved password</source>
        <translation>Удалить сохранённый пароль</translation>
    </message>
    <message>
        <source>Error</source>
        <translation>Ошибка</translation>
    </message>
    <message>
        <source>Failed to delete password</source>
        <translation>Не удалось удалить пароль</translation>
    </message>
</context>
<context>
    <name>QObject</name>
    <message>
        <source>Run without administrative privileges?</source>
        <translation>Продолжить без прав администратора?</translation>
    </message>
    <message>
        <source>Privileges escalating module not found</source>
        <translation>Модуль повышения прав не найден</translation>
    </message>
    <message>
        <source>Install one of supported modules (kdesu, gksu, beesu) to enable superuser mode</source>
        <translation>Чтобы работать с правами администратора, установите один из поддерживаемых модулей (kdesu, gksu, beesu)</translation>
    </message>
    <message>
        <source>No administrative privileges</source>
        <translation>Нет прав администратора</translation>
    </message>
    <message>
        <source>Yes</source>
        <translation>Да</translation>
    </message>
    <message>
        <source>No</source>
        <translation>Нет</translation>
    </message>
    <message>
        <source>System</source>
        <translation>Система</translation>
    </message>
    <message>
        <source>Connection</source>
        <translation>Подключение</translation>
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
    <message>
        <source>Certificate &quot;%1&quot; has been expired.</source>
        <translation>Срок действия сертификата «%1» истёк.</translation>
    </message>
    <message>
        <source>Certificate &quot;%1&quot; expires in %2 day(s).</source>
        <translation>Срок действия сертификата «%1» истекает, осталось дней: %2.</translation>
    </message>
    <message>
        <source>Private key for certificate &quot;%1&quot; has been expired. Connection to RAS is unavailable. Contact your system administrator.</source>
        <translation>Срок действия закрытого ключа сертификата «%1» истёк. Подключение к серверу доступа невозможно. Обратитесь к системному администратору.</translation>
    </message>
    <message>
        <source>%1 certificate private key expires in %2 day(s). You will not be able to connect to Access Server / TLS Server / protected resources! Please contact your system administrator.</source>
        <translation>Срок действия закрытого ключа сертификата «%1» истекает, осталось дней: %2. После этого вы не сможете подключаться к серверу доступа, TLS-серверам и защищённым ресурсам. Обратитесь к системному администратору.</translation>
    </message>
    <message>
        <source>Error</source>
        <translation>Ошибка</translation>
    </message>
    <message>
        <source>Attention!</source>
        <translation>Внимание!</translation>
    </message>
    <message>
        <source>User certificates will not be saved in configuration file.</source>
        <translation>Сертификаты пользователя не будут сохранены в файле конфигурации.</translation>
    </message>
    <message>
        <source>Key сontainers will not be saved in configuration file.</source>
        <translation>Ключевые контейнеры не будут сохранены в файле конфигурации.</translation>
    </message>
    <message>
        <source>You should export keys to removable media later.</source>
        <translation>Позже экспортируйте ключи на съёмный носитель.</translation>
    </message>
    <message>
        <source>You should add user certificates to your imported profiles manually.</source>
        <translation>Сертификаты пользователя нужно будет добавить в импортированные профили вручную.</translation>
    </message>
    <message>
        <source>Continue?</source>
        <translation>Продолжить?</translation>
    </message>
    <message>
        <source>Settings export completed successfully.</source>
        <translation>Экспорт настроек успешно завершён.</translation>
    </message>
    <message>
        <source>You should have keys to exported user certificated in removable media for completing the import process.</source>
        <translation>Чтобы завершить импорт, понадобятся ключи к экспортированным сертификатам пользователя на съёмном носителе.</translation>
    </message>
    <message>
        <source>Would you like to open folder containing configuration file?</source>
        <translation>Открыть папку с файлом конфигурации?</translation>
    </message>
    <message>
        <source>Settings export</source>
        <translation>Экспорт настроек</translation>
    </message>
    <message>
        <source>Failed to save exported configuration to file</source>
        <translation>Не удалось сохранить экспортированную конфигурацию в файл</translation>
    </message>
    <message>
        <source>Cannot open settings file provided by user</source>
        <translation>Не удалось открыть выбранный файл настроек</translation>
    </message>
    <message>
        <source>Incorrect settings file format provided by user</source>
        <translation>Неверный формат выбранного файла настроек</translation>
    </message>
    <message>
        <source>Settings import has been interrupted</source>
        <translation>Импорт настроек прерван</translation>
    </message>
    <message>
        <source>Profile configuration import completed successfully without certificate binding</source>
        <translation>Импорт профилей успешно завершён, сертификаты не привязаны</translation>
    </message>
    <message>
        <source>Settings import completed successfully.</source>
        <translation>Импорт настроек успешно завершён.</translation>
    </message>
    <message>
        <source>Prepare your devices with private keys for certificate import.</source>
        <translation>Для импорта сертификатов подготовьте устройства с закрытыми ключами.</translation>
    </message>
    <message>
        <source>preferences</source>
        <translation>личные настройки</translation>
    </message>
    <message>
        <source>general settings</source>
        <translation>общие настройки</translation>
    </message>
    <message>
        <source>proxy settings</source>
        <translation>настройки прокси-сервера</translation>
    </message>
    <message>
        <source>profiles</source>
        <translation>профили</translation>
    </message>
    <message>
        <source>TLS client settings</source>
        <translation>настройки TLS-клиента</translation>
    </message>
    <message>
        <source>The following certificates have not been imported: %1.</source>
        <translation>Следующие сертификаты не импортированы: %1.</translation>
    </message>
    <message>
        <source>Please import certificate(s) manually</source>
        <translation>Импортируйте их вручную</translation>
    </message>
    <message>
        <source>The following profiles have not been imported or are incomplete: %1.</source>
        <translation>Следующие профили не импортированы или импортированы не полностью: %1.</translation>
    </message>
    <message>
        <source>The following settings have not been imported: %1.</source>
        <translation>Следующие настройки не импортированы: %1.</translation>
    </message>
    <message>
        <source>Some settings require an administrator password to import.</source>
        <translation>Для импорта некоторых настроек нужен пароль администратора.</translation>
    </message>
    <message>
        <source>Continue import with administrator password?</source>
        <translation>Продолжить импорт с паролем администратора?</translation>
    </message>
    <message>
        <source>Continue import without administrator password?</source>
        <translation>Продолжить импорт без пароля администратора?</translation>
    </message>
    <message>
        <source>Some settings will not be imported.</source>
        <translation>Некоторые настройки не будут импортированы.</translation>
    </message>
    <message>
        <source>Please choose private key for certificate %1.</source>
        <translation>Выберите закрытый ключ для сертификата «%1».</translation>
    </message>
    <message>
        <source>Enter key password</source>
        <translation>Введите пароль ключа</translation>
    </message>
    <message>
        <source>Would you like to change your current proxy settings?</source>
        <translation>Изменить текущие настройки прокси-сервера?</translation>
    </message>
    <message>
        <source>Would you like to change your current default certificate?</source>
        <translation>Изменить текущий сертификат по умолчанию?</translation>
    </message>
    <message>
        <source>TLS servers and protected resources</source>
        <translation>TLS-серверы и защищённые ресурсы</translation>
    </message>
    <message>
        <source>Would you like to import tls server list?</source>
        <translation>Импортировать список TLS-серверов?</translation>
    </message>
    <message>
        <source>Your profiles cannot be read</source>
        <translation>Не удаётся прочитать профили</translation>
    </message>
    <message>
        <source>Your preferences cannot be saved</source>
        <translation>Не удаётся сохранить настройки</translation>
    </message>
    <message>
        <source>The disk is full, or this file is damaged or write-protected:

%1</source>
        <translation>Диск заполнен, или этот файл повреждён или защищён от записи:

%1</translation>
    </message>
    <message>
        <source>Failed to delete passwords</source>
        <translation>Не удалось удалить пароли</translation>
    </message>
    <message>
        <source>The file that holds them is damaged, or belongs to somebody else:

%1

It stays as it is. Until it is mended or moved away, none can be saved.</source>
        <translation>Файл, в котором они хранятся, повреждён или принадлежит другому пользователю:

%1

Он останется как есть. Пока он не исправлен или не перемещён, изменения не сохраняются.</translation>
    </message>
    <message>
        <source>Your resources cannot be read</source>
        <translation>Не удаётся прочитать ресурсы</translation>
    </message>
</context>
<context>
    <name>Questions</name>
    <message>
        <source>Wrong PIN, or the token is locked</source>
        <translation>Неверный PIN-код, или токен заблокирован</translation>
    </message>
    <message>
        <source>Wrong login or password. Attempts left:</source>
        <translation>Неверный логин или пароль. Осталось попыток:</translation>
    </message>
    <message>
        <source>Wrong username or password</source>
        <translation>Неверное имя пользователя или пароль</translation>
    </message>
    <message>
        <source>User not administrator</source>
        <translation>Пользователь не является администратором</translation>
    </message>
    <message>
        <source>Confirmation</source>
        <translation>Подтверждение</translation>
    </message>
    <message>
        <source>Yes</source>
        <translation>Да</translation>
    </message>
    <message>
        <source>No</source>
        <translation>Нет</translation>
    </message>
    <message>
        <source>Attention</source>
        <translation>Внимание</translation>
    </message>
    <message>
        <source>Resource configuration update</source>
        <translation>Обновление конфигурации ресурсов</translation>
    </message>
    <message>
        <source>Would you like to download resource configuration update?</source>
        <translation>Загрузить обновление конфигурации ресурсов?</translation>
    </message>
    <message>
        <source>Enter PIN</source>
        <translation>Введите PIN-код</translation>
    </message>
    <message>
        <source>Key storage</source>
        <translation>Хранилище ключей</translation>
    </message>
    <message>
        <source>Continue</source>
        <translation>Продолжить</translation>
    </message>
    <message>
        <source>Field is required</source>
        <translation>Обязательное поле</translation>
    </message>
    <message>
        <source>PIN</source>
        <translation>PIN-код</translation>
    </message>
    <message>
        <source>Key container &quot;%1&quot;</source>
        <translation>Ключевой контейнер «%1»</translation>
    </message>
</context>
<context>
    <name>RequestFinishDialog</name>
    <message>
        <source>Create a certificate request</source>
        <translation>Создание запроса на сертификат</translation>
    </message>
    <message>
        <source>Close</source>
        <translation>Закрыть</translation>
    </message>
    <message>
        <source>The certificate request has been successfully created</source>
        <translation>Запрос на сертификат создан</translation>
    </message>
    <message>
        <source>Open folder with printable form</source>
        <translation>Открыть папку с печатной формой</translation>
    </message>
</context>
<context>
    <name>RequestMasterPanel</name>
    <message>
        <source>Attention</source>
        <translation>Внимание</translation>
    </message>
    <message>
        <source>The following files will be overwritten:</source>
        <translation>Будут перезаписаны файлы:</translation>
    </message>
    <message>
        <source>The following file will be overwritten:</source>
        <translation>Будет перезаписан файл:</translation>
    </message>
    <message>
        <source>Continue</source>
        <translation>Продолжить</translation>
    </message>
    <message>
        <source>Warning</source>
        <translation>Предупреждение</translation>
    </message>
    <message>
        <source>Failed to determine parameters of the display. Entropy collecting module may be displayed incorrectly</source>
        <translation>Не удалось определить параметры экрана. Модуль накопления энтропии может отображаться неправильно</translation>
    </message>
    <message>
        <source>Certificate request form wizard</source>
        <translation>Мастер запроса на сертификат</translation>
    </message>
    <message>
        <source>Cryptographic provider</source>
        <translation>Тип запроса</translation>
    </message>
    <message>
        <source>Certificate parameters</source>
        <translation>Параметры сертификата</translation>
    </message>
    <message>
        <source>Key parameters</source>
        <translation>Параметры ключа</translation>
    </message>
    <message>
        <source>Request file and key container</source>
        <translation>Файл запроса и ключевой контейнер</translation>
    </message>
    <message>
        <source>Data validation</source>
        <translation>Проверка данных</translation>
    </message>
    <message>
        <source>Create</source>
        <translation>Создать</translation>
    </message>
    <message>
        <source>Certificate request cancellation</source>
        <translation>Отмена запроса на сертификат</translation>
    </message>
    <message>
        <source>Are you sure want to cancel certificate request creation?</source>
        <translation>Отменить создание запроса на сертификат?</translation>
    </message>
    <message>
        <source>Entropy generation failed</source>
        <translation>Ошибка накопления энтропии</translation>
    </message>
    <message>
        <source>Failed to update entropy seed</source>
        <translation>Не удалось обновить энтропию</translation>
    </message>
    <message>
        <source>Key container password</source>
        <translation>Пароль ключевого контейнера</translation>
    </message>
</context>
<context>
    <name>SearchField</name>
    <message>
        <source>What do you want to find?</source>
        <translation>Что вы хотите найти?</translation>
    </message>
</context>
<context>
    <name>ServerList</name>
    <message>
        <source>Access server addresses</source>
        <translation>Адреса серверов доступа</translation>
    </message>
    <message>
        <source>Add</source>
        <translation>Добавить</translation>
    </message>
    <message>
        <source>Change</source>
        <translation>Изменить</translation>
    </message>
    <message>
        <source>Delete</source>
        <translation>Удалить</translation>
    </message>
    <message>
        <source>Removing an access server</source>
        <translation>Удаление сервера доступа</translation>
    </message>
    <message>
        <source>Are you sure you want to delete the selected access server?</source>
        <translation>Вы уверены, что хотите удалить выбранный сервер доступа?</translation>
    </message>
    <message>
        <source>Down</source>
        <translation>Вниз</translation>
    </message>
    <message>
        <source>Up</source>
        <translation>Вверх</translation>
    </message>
    <message>
        <source>Server address not found</source>
        <translation>Адрес сервера не найден</translation>
    </message>
    <message>
        <source>No Data</source>
        <translation>Нет данных</translation>
    </message>
    <message>
        <source>Address</source>
        <translation>Адрес</translation>
    </message>
    <message>
        <source>Port</source>
        <translation>Порт</translation>
    </message>
    <message>
        <source>Note</source>
        <translation>Примечание</translation>
    </message>
</context>
<context>
    <name>ServerPanel</name>
    <message>
        <source>Add</source>
        <translation>Добавить</translation>
    </message>
    <message>
        <source>Save</source>
        <translation>Сохранить</translation>
    </message>
    <message>
        <source>Information</source>
        <translation>Информация</translation>
    </message>
    <message>
        <source>The server with the specified parameters has already been added!</source>
        <translation>Сервер с такими параметрами уже добавлен!</translation>
    </message>
    <message>
        <source>Adding access server address</source>
        <translation>Добавление адреса сервера доступа</translation>
    </message>
    <message>
        <source>Editing the access server address</source>
        <translation>Изменение адреса сервера доступа</translation>
    </message>
    <message>
        <source>Address</source>
        <translation>Адрес</translation>
    </message>
    <message>
        <source>Port</source>
        <translation>Порт</translation>
    </message>
    <message>
        <source>Note</source>
        <translation>Примечание</translation>
    </message>
</context>
<context>
    <name>SettingsPanel</name>
    <message>
        <source>Settings</source>
        <translation>Настройки</translation>
    </message>
    <message>
        <source>Some settings have not been saved</source>
        <translation>Некоторые настройки не сохранены</translation>
    </message>
    <message>
        <source>Common</source>
        <translation>Общие</translation>
    </message>
    <message>
        <source>Certificates</source>
        <translation>Сертификаты</translation>
    </message>
    <message>
        <source>TLS</source>
        <translation>TLS</translation>
    </message>
    <message>
        <source>VPN</source>
        <translation>VPN</translation>
    </message>
    <message>
        <source>Proxy</source>
        <translation>Прокси</translation>
    </message>
    <message>
        <source>Configuration</source>
        <translation>Конфигурация</translation>
    </message>
    <message>
        <source>Save</source>
        <translation>Сохранить</translation>
    </message>
</context>
<context>
    <name>Start</name>
    <message>
        <source>Updating entropy seed failed</source>
        <translation>Ошибка обновления энтропии</translation>
    </message>
    <message>
        <source>Failed to update entropy seed</source>
        <translation>Не удалось обновить энтропию</translation>
    </message>
    <message>
        <source>Entropy seed update is required</source>
        <translation>Требуется обновить энтропию</translation>
    </message>
    <message>
        <source>Entropy seed update is recommended</source>
        <translation>Рекомендуется обновить энтропию</translation>
    </message>
    <message>
        <source>Entropy seed is expired. Usage of expired entropy seed is not safe. You may update the entropy seed or exit the application.</source>
        <translation>Срок действия энтропии истёк. Использовать её небезопасно. Обновите энтропию или завершите работу программы.</translation>
    </message>
    <message>
        <source>Entropy seed is expiring in %1 days. Usage of expired entropy seed is not safe. It is strongly advised to update the entropy seed.</source>
        <translation>Срок действия энтропии истекает, осталось дней: %1. Использовать просроченную энтропию небезопасно. Настоятельно рекомендуется её обновить.</translation>
    </message>
    <message>
        <source>Update entropy</source>
        <translation>Обновить энтропию</translation>
    </message>
    <message>
        <source>Exit</source>
        <translation>Выйти</translation>
    </message>
    <message>
        <source>Skip</source>
        <translation>Пропустить</translation>
    </message>
    <message>
        <source>Failed to update entropy seed. Application will be closed.</source>
        <translation>Не удалось обновить энтропию. Программа будет закрыта.</translation>
    </message>
    <message>
        <source>The disk may be full, or the folder ~/.kvr may belong to somebody else.</source>
        <translation>Возможно, диск заполнен или папка ~/.kvr принадлежит другому пользователю.</translation>
    </message>
</context>
<context>
    <name>StoragesList</name>
    <message>
        <source>Wrong PIN, or the token is locked</source>
        <translation>Неверный PIN-код, или токен заблокирован</translation>
    </message>
</context>
<context>
    <name>StoragesPanel</name>
    <message>
        <source>Selecting a key store</source>
        <translation>Выбор хранилища ключей</translation>
    </message>
    <message>
        <source>Refresh</source>
        <translation>Обновить</translation>
    </message>
    <message>
        <source>No Data</source>
        <translation>Нет данных</translation>
    </message>
    <message>
        <source>Name</source>
        <translation>Имя</translation>
    </message>
    <message>
        <source>Select</source>
        <translation>Выбрать</translation>
    </message>
    <message>
        <source>PIN</source>
        <translation>PIN-код</translation>
    </message>
    <message>
        <source>Enter PIN:</source>
        <translation>Введите PIN-код:</translation>
    </message>
</context>
<context>
    <name>StoredPasswordField</name>
    <message>
        <source>Password must be no less then %1 characters long</source>
        <translation>Пароль должен содержать не менее %1 символов</translation>
    </message>
    <message>
        <source>Only Latin letters, digits and signs, no spaces</source>
        <translation>Только латинские буквы, цифры и знаки, без пробелов</translation>
    </message>
</context>
<context>
    <name>SubjectField</name>
    <message>
        <source>It is necessary to fill in</source>
        <translation>Необходимо заполнить</translation>
    </message>
    <message>
        <source>At most %1 characters</source>
        <translation>Не более %1 символов</translation>
    </message>
</context>
<context>
    <name>SystemTray</name>
    <message>
        <source>Establish a connection</source>
        <translation>Установить соединение</translation>
    </message>
    <message>
        <source>Favorite resources</source>
        <translation>Избранные ресурсы</translation>
    </message>
    <message>
        <source>Break all TLS connections</source>
        <translation>Разорвать все TLS-соединения</translation>
    </message>
    <message>
        <source>Settings</source>
        <translation>Настройки</translation>
    </message>
    <message>
        <source>Quit</source>
        <translation>Выход</translation>
    </message>
</context>
<context>
    <name>TlsResourcePanel</name>
    <message>
        <source>Adding resource</source>
        <translation>Добавление ресурса</translation>
    </message>
    <message>
        <source>View resource information</source>
        <translation>Сведения о ресурсе</translation>
    </message>
    <message>
        <source>Editing resource information</source>
        <translation>Изменение ресурса</translation>
    </message>
    <message>
        <source>Name</source>
        <translation>Имя</translation>
    </message>
    <message>
        <source>Address</source>
        <translation>Адрес</translation>
    </message>
    <message>
        <source>Resource with such address and port is already added</source>
        <translation>Ресурс с таким адресом и портом уже добавлен</translation>
    </message>
    <message>
        <source>Port</source>
        <translation>Порт</translation>
    </message>
    <message>
        <source>Port number %1 is not allowed</source>
        <translation>Порт %1 не разрешён</translation>
    </message>
    <message>
        <source>Port number can not be empty</source>
        <translation>Укажите порт</translation>
    </message>
    <message>
        <source>Value in range from 1 to 65535 (except 80, 123, 6432, 15432 and 18080)</source>
        <translation>Число от 1 до 65535 (кроме 80, 123, 6432, 15432 и 18080)</translation>
    </message>
    <message>
        <source>Value in range from 1024 to 65535 (except 6432, 15432 and 18080) or 443</source>
        <translation>Число от 1024 до 65535 (кроме 6432, 15432 и 18080) или 443</translation>
    </message>
    <message>
        <source>Type</source>
        <translation>Тип</translation>
    </message>
    <message>
        <source>Proxy</source>
        <translation>Прокси</translation>
    </message>
    <message>
        <source>Tunnel</source>
        <translation>Туннель</translation>
    </message>
    <message>
        <source>Description</source>
        <translation>Описание</translation>
    </message>
    <message>
        <source>Start page</source>
        <translation>Начальная страница</translation>
    </message>
    <message>
        <source>Favorite</source>
        <translation>Избранный</translation>
    </message>
    <message>
        <source>Save</source>
        <translation>Сохранить</translation>
    </message>
    <message>
        <source>Add</source>
        <translation>Добавить</translation>
    </message>
    <message>
        <source>Close</source>
        <translation>Закрыть</translation>
    </message>
    <message>
        <source>Cancel</source>
        <translation>Отмена</translation>
    </message>
</context>
<context>
    <name>TlsResourcesModel</name>
    <message>
        <source>Manually added</source>
        <translation>Добавлено вручную</translation>
    </message>
    <message>
        <source>TLS resources</source>
        <translation>TLS-ресурсы</translation>
    </message>
    <message>
        <source>Resource information saved</source>
        <translation>Сведения о ресурсе сохранены</translation>
    </message>
    <message>
        <source>Failed to save resource information</source>
        <translation>Не удалось сохранить сведения о ресурсе</translation>
    </message>
    <message>
        <source>TLS server information has been saved</source>
        <translation>Сведения о TLS-сервере сохранены</translation>
    </message>
    <message>
        <source>Failed to save TLS server information</source>
        <translation>Не удалось сохранить сведения о TLS-сервере</translation>
    </message>
    <message>
        <source>TLS server has been removed</source>
        <translation>TLS-сервер удалён</translation>
    </message>
    <message>
        <source>Failed to remove TLS server</source>
        <translation>Не удалось удалить TLS-сервер</translation>
    </message>
    <message>
        <source>Unknown resource</source>
        <translation>Неизвестный ресурс</translation>
    </message>
</context>
<context>
    <name>TlsResourcesPage</name>
    <message>
        <source>Confirmation</source>
        <translation>Подтверждение</translation>
    </message>
    <message>
        <source>Are you sure you want to delete the selected server and all its resources?</source>
        <translation>Удалить выбранный сервер и все его ресурсы?</translation>
    </message>
    <message>
        <source>Are you sure you want to delete the selected resource?</source>
        <translation>Удалить выбранный ресурс?</translation>
    </message>
    <message>
        <source>Add</source>
        <translation>Добавить</translation>
    </message>
    <message>
        <source>Add resource</source>
        <translation>Добавить ресурс</translation>
    </message>
    <message>
        <source>Resource</source>
        <translation>Ресурс</translation>
    </message>
    <message>
        <source>Server</source>
        <translation>Сервер</translation>
    </message>
    <message>
        <source>Edit</source>
        <translation>Изменить</translation>
    </message>
    <message>
        <source>Delete</source>
        <translation>Удалить</translation>
    </message>
    <message>
        <source>Make favorites</source>
        <translation>Добавить в избранное или убрать из него</translation>
    </message>
    <message>
        <source>Update configuration</source>
        <translation>Обновить конфигурацию</translation>
    </message>
    <message>
        <source>List/tree</source>
        <translation>Список или дерево</translation>
    </message>
    <message>
        <source>Tree</source>
        <translation>Дерево</translation>
    </message>
    <message>
        <source>List</source>
        <translation>Список</translation>
    </message>
    <message>
        <source>No Data</source>
        <translation>Нет данных</translation>
    </message>
    <message>
        <source>Address</source>
        <translation>Адрес</translation>
    </message>
    <message>
        <source>Favorite</source>
        <translation>Избранный</translation>
    </message>
    <message>
        <source>It will be deleted for all users of this computer.</source>
        <translation>Он будет удалён у всех пользователей этого компьютера.</translation>
    </message>
</context>
<context>
    <name>TlsServerPanel</name>
    <message>
        <source>Editing server informationе</source>
        <translation>Изменение сервера</translation>
    </message>
    <message>
        <source>Adding server</source>
        <translation>Добавление сервера</translation>
    </message>
    <message>
        <source>Name</source>
        <translation>Имя</translation>
    </message>
    <message>
        <source>Address</source>
        <translation>Адрес</translation>
    </message>
    <message>
        <source>Server with such address is already added</source>
        <translation>Сервер с таким адресом уже добавлен</translation>
    </message>
    <message>
        <source>Save</source>
        <translation>Сохранить</translation>
    </message>
    <message>
        <source>Add</source>
        <translation>Добавить</translation>
    </message>
</context>
<context>
    <name>TlsSettingsTab</name>
    <message>
        <source>No user certificate detected</source>
        <translation>Нет ни одного пользовательского сертификата</translation>
    </message>
    <message>
        <source>User certificates</source>
        <translation>Пользовательские сертификаты</translation>
    </message>
    <message>
        <source>Default certificate</source>
        <translation>Сертификат по умолчанию</translation>
    </message>
    <message>
        <source>Reset</source>
        <translation>Сбросить</translation>
    </message>
    <message>
        <source>Cipher suite parameters</source>
        <translation>Наборы шифров</translation>
    </message>
    <message>
        <source>Use cipher suite &quot;Magma&quot;</source>
        <translation>Использовать набор шифров «Магма»</translation>
    </message>
    <message>
        <source>Use cipher suite &quot;Grasshopper&quot;</source>
        <translation>Использовать набор шифров «Кузнечик»</translation>
    </message>
    <message>
        <source>Server certificates</source>
        <translation>Серверные сертификаты</translation>
    </message>
    <message>
        <source>Verify the authenticity of certificates</source>
        <translation>Проверять подлинность сертификатов</translation>
    </message>
    <message>
        <source>Resource list updates</source>
        <translation>Обновление списка ресурсов</translation>
    </message>
    <message>
        <source>Check for updates</source>
        <translation>Проверить обновления</translation>
    </message>
    <message>
        <source>Automatically check for updates</source>
        <translation>Проверять обновления автоматически</translation>
    </message>
    <message>
        <source>Inspection frequency</source>
        <translation>Периодичность проверки</translation>
    </message>
    <message>
        <source>hours</source>
        <translation>ч</translation>
    </message>
    <message>
        <source>Connection timeout</source>
        <translation>Время ожидания соединения</translation>
    </message>
    <message>
        <source>seconds</source>
        <translation>с</translation>
    </message>
    <message>
        <source>Connection</source>
        <translation>Соединение</translation>
    </message>
    <message>
        <source>Protocol</source>
        <translation>Протокол</translation>
    </message>
    <message>
        <source>Simplified connection mode</source>
        <translation>Упрощённый режим подключения</translation>
    </message>
    <message>
        <source>Enabling simplified connection mode will result in lower security level! Are you sure you want to enable it?</source>
        <translation>Упрощённый режим подключения снижает уровень безопасности! Включить его?</translation>
    </message>
    <message>
        <source>Yes</source>
        <translation>Да</translation>
    </message>
    <message>
        <source>No</source>
        <translation>Нет</translation>
    </message>
    <message>
        <source>Unlock settings</source>
        <translation>Разблокировать настройки</translation>
    </message>
</context>
<context>
    <name>TouchRequest</name>
    <message>
        <source>Notification</source>
        <translation>Уведомление</translation>
    </message>
</context>
<context>
    <name>Tray</name>
    <message>
        <source>Connecting</source>
        <translation>Подключение</translation>
    </message>
    <message>
        <source>Disconnect</source>
        <translation>Отключить</translation>
    </message>
    <message>
        <source>Disconnecting</source>
        <translation>Отключение</translation>
    </message>
    <message>
        <source>Connect </source>
        <translation>Подключить </translation>
    </message>
    <message>
        <source>Default profile not selected</source>
        <translation>Профиль по умолчанию не выбран</translation>
    </message>
    <message>
        <source>Wait for connection with server to be finalized</source>
        <translation>Дождитесь завершения соединения с сервером</translation>
    </message>
    <message>
        <source>Confirmation</source>
        <translation>Подтверждение</translation>
    </message>
    <message>
        <source>Break all TLS connections?</source>
        <translation>Разорвать все TLS-соединения?</translation>
    </message>
    <message>
        <source>Application exit</source>
        <translation>Выход из программы</translation>
    </message>
    <message>
        <source>Break all connections and quit application?</source>
        <translation>Разорвать все соединения и выйти из программы?</translation>
    </message>
    <message>
        <source>Yes</source>
        <translation>Да</translation>
    </message>
    <message>
        <source>No</source>
        <translation>Нет</translation>
    </message>
    <message>
        <source>The connection to %1 stays open.</source>
        <translation>Подключение к «%1» остаётся активным.</translation>
    </message>
    <message>
        <source>The client keeps running. Start it again to see its window.</source>
        <translation>Клиент работает. Запустите его снова, и окно вернётся.</translation>
    </message>
    <message>
        <source>&quot;%1&quot;</source>
        <translation>«%1»</translation>
    </message>
</context>
<context>
    <name>UserCertImportDialog</name>
    <message>
        <source>Certificate import</source>
        <translation>Импорт сертификата</translation>
    </message>
    <message>
        <source>Import</source>
        <translation>Импортировать</translation>
    </message>
    <message>
        <source>Certificate</source>
        <translation>Сертификат</translation>
    </message>
    <message>
        <source>Storage</source>
        <translation>Хранилище</translation>
    </message>
    <message>
        <source>Select key storage</source>
        <translation>Выберите хранилище ключей</translation>
    </message>
    <message>
        <source>Refresh</source>
        <translation>Обновить</translation>
    </message>
    <message>
        <source>Key container</source>
        <translation>Ключевой контейнер</translation>
    </message>
    <message>
        <source>Error</source>
        <translation>Ошибка</translation>
    </message>
    <message>
        <source>Failed to get list of key containers</source>
        <translation>Не удалось получить список ключевых контейнеров</translation>
    </message>
    <message>
        <source>Close</source>
        <translation>Закрыть</translation>
    </message>
    <message>
        <source>Warning</source>
        <translation>Предупреждение</translation>
    </message>
    <message>
        <source>Certificate will not be imported. You can import certificate manually later. Continue?</source>
        <translation>Пропустить этот сертификат? Позже его можно импортировать вручную.</translation>
    </message>
    <message>
        <source>Confirm</source>
        <translation>Пропустить</translation>
    </message>
    <message>
        <source>Return to import</source>
        <translation>Вернуться к импорту</translation>
    </message>
    <message>
        <source>Stop import</source>
        <translation>Прервать весь импорт</translation>
    </message>
</context>
<context>
    <name>VpnSettingsTab</name>
    <message>
        <source>Launch mode</source>
        <translation>Запуск</translation>
    </message>
    <message>
        <source>Automatic connection to access server with default profile</source>
        <translation>Автоматически подключаться к серверу доступа с профилем по умолчанию</translation>
    </message>
    <message>
        <source>Completion mode</source>
        <translation>Завершение работы</translation>
    </message>
    <message>
        <source>Break all connections</source>
        <translation>Разрывать все соединения</translation>
    </message>
    <message>
        <source>Cipher suite parameters</source>
        <translation>Наборы шифров</translation>
    </message>
    <message>
        <source>Use cipher suite &quot;Magma&quot;</source>
        <translation>Использовать набор шифров «Магма»</translation>
    </message>
    <message>
        <source>Use cipher suite &quot;Grasshopper&quot;</source>
        <translation>Использовать набор шифров «Кузнечик»</translation>
    </message>
</context>
<context>
    <name>WindowDialog</name>
    <message>
        <source>Yes</source>
        <translation>Да</translation>
    </message>
    <message>
        <source>No</source>
        <translation>Нет</translation>
    </message>
</context>
<context>
    <name>Wizard</name>
    <message>
        <source>Yes</source>
        <translation>Да</translation>
    </message>
    <message>
        <source>No</source>
        <translation>Нет</translation>
    </message>
    <message>
        <source>Next</source>
        <translation>Далее</translation>
    </message>
    <message>
        <source>Cancel</source>
        <translation>Отмена</translation>
    </message>
    <message>
        <source>Back</source>
        <translation>Назад</translation>
    </message>
</context>
<context>
    <name>failures</name>
    <message>
        <source>Wrong login or password</source>
        <translation>Неверный логин или пароль</translation>
    </message>
    <message>
        <source>Wrong password</source>
        <translation>Неверный пароль</translation>
    </message>
    <message>
        <source>The VPN service isn&apos;t running</source>
        <translation>Служба VPN не запущена</translation>
    </message>
    <message>
        <source>Your certificate has been revoked</source>
        <translation>Ваш сертификат отозван</translation>
    </message>
    <message>
        <source>A revocation list is missing or out of date</source>
        <translation>Нет актуального списка отозванных сертификатов</translation>
    </message>
    <message>
        <source>The server isn&apos;t trusted</source>
        <translation>Сервер не является доверенным</translation>
    </message>
    <message>
        <source>The button &quot;Load&quot; on the page &quot;Certificates&quot;, &quot;CDP&quot; gets lists. If that fails, ask your administrator for them.</source>
        <translation>Загрузите списки («Сертификаты», «Точки распространения CRL», «Загрузить»). Если не получится, обратитесь к администратору.</translation>
    </message>
    <message>
        <source>Wrong one-time code</source>
        <translation>Неверный одноразовый код</translation>
    </message>
    <message>
        <source>Your certificate has expired, or the clock is wrong</source>
        <translation>Срок вашего сертификата истёк, или сбились часы</translation>
    </message>
    <message>
        <source>The root certificate has expired, or the clock is wrong</source>
        <translation>Срок корневого сертификата истёк, или сбились часы</translation>
    </message>
    <message>
        <source>A revocation list isn&apos;t valid yet, or the clock is wrong</source>
        <translation>Список отзыва ещё не действует, или сбились часы</translation>
    </message>
    <message>
        <source>This machine&apos;s clock shows %1.</source>
        <translation>Часы показывают %1.</translation>
    </message>
    <message>
        <source>Ask your administrator for it, and import it on the page &quot;Certificates&quot;, &quot;Root&quot;.</source>
        <translation>Попросите его у администратора и импортируйте на странице «Сертификаты», «Корневые».</translation>
    </message>
    <message>
        <source>Request a new one on the page &quot;Certificates&quot;, or ask your administrator.</source>
        <translation>Запросите новый на странице «Сертификаты» или обратитесь к администратору.</translation>
    </message>
    <message>
        <source>The program &quot;Diagnostics&quot; gathers what your administrator needs to find out why.</source>
        <translation>Программа «Диагностика» соберёт то, что нужно администратору, чтобы найти причину.</translation>
    </message>
    <message>
        <source>The key can&apos;t be read</source>
        <translation>Ключ недоступен</translation>
    </message>
    <message>
        <source>The key belongs to another certificate</source>
        <translation>Ключ относится к другому сертификату</translation>
    </message>
    <message>
        <source>The key can&apos;t be written</source>
        <translation>Не удаётся записать ключ</translation>
    </message>
    <message>
        <source>A root certificate is missing</source>
        <translation>Нет корневого сертификата</translation>
    </message>
    <message>
        <source>Try again in a minute. If that doesn&apos;t help, restart this machine.</source>
        <translation>Повторите попытку через минуту. Если не поможет, перезагрузите компьютер.</translation>
    </message>
    <message>
        <source>Your certificate isn&apos;t accepted</source>
        <translation>Ваш сертификат не принят</translation>
    </message>
    <message>
        <source>Is it the right one for this profile? If so, ask your administrator.</source>
        <translation>Тот ли сертификат выбран в профиле? Если тот, обратитесь к администратору.</translation>
    </message>
    <message>
        <source>If both are right, ask your administrator whether the account is locked.</source>
        <translation>Если всё введено верно, спросите администратора, не заблокирована ли учётная запись.</translation>
    </message>
    <message>
        <source>Is its token or disk plugged in, and the PIN right? If the key is lost, request a new certificate.</source>
        <translation>Подключён ли токен или диск, верен ли PIN-код? Если ключ утерян, запросите новый сертификат.</translation>
    </message>
    <message>
        <source>Is the right disk plugged in?</source>
        <translation>Тот ли диск подключён?</translation>
    </message>
    <message>
        <source>Is its disk full or write-protected?</source>
        <translation>Диск заполнен или защищён от записи?</translation>
    </message>
    <message>
        <source>Does the Internet work here? Public Wi-Fi may want you to sign in on a web page first. If the Internet works, ask your administrator.</source>
        <translation>Работает ли здесь Интернет? В общедоступном Wi-Fi бывает нужно сначала войти на веб-странице. Если Интернет работает, обратитесь к администратору.</translation>
    </message>
    <message>
        <source>If it is right, request a new certificate on the page &quot;Certificates&quot;, or ask your administrator.</source>
        <translation>Если они верны, запросите новый сертификат на странице «Сертификаты» или обратитесь к администратору.</translation>
    </message>
    <message>
        <source>If it is right, ask your administrator.</source>
        <translation>Если они верны, обратитесь к администратору.</translation>
    </message>
    <message>
        <source>Another user is connected or logged in</source>
        <translation>Подключён или работает другой пользователь</translation>
    </message>
    <message>
        <source>Ask them to disconnect and log out. If they have logged out already, restart this machine.</source>
        <translation>Попросите его отключиться и выйти из системы. Если он уже вышел, перезагрузите компьютер.</translation>
    </message>
    <message>
        <source>Server certificate has expired, or the clock is wrong</source>
        <translation>Срок сертификата сервера истёк, или сбились часы</translation>
    </message>
</context>
<context>
    <name>iButton</name>
    <message>
        <source>Touch identificator...</source>
        <translation>Приложите идентификатор...</translation>
    </message>
</context>
<context>
    <name>main</name>
    <message>
        <source>Kavrel Velt Client</source>
        <translation>Kavrel Velt Client</translation>
    </message>
    <message>
        <source>The client cannot start. You or another user may be running it in another session.</source>
        <translation>Клиент не может запуститься. Возможно, вы или другой пользователь запустили его в другом сеансе.</translation>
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
    <message>
        <source>Delete</source>
        <translation>Удалить</translation>
    </message>
    <message>
        <source>Disconnecting profile</source>
        <translation>Отключение профиля</translation>
    </message>
    <message>
        <source>Disconnect</source>
        <translation>Отключить</translation>
    </message>
    <message>
        <source>Cancel</source>
        <translation>Отмена</translation>
    </message>
    <message>
        <source>Are you sure you want to disconnect the profile &quot;%1&quot;?</source>
        <translation>Вы уверены, что хотите отключить профиль «%1»?</translation>
    </message>
    <message>
        <source>Change theme</source>
        <translation>Сменить тему</translation>
    </message>
    <message>
        <source>Settings</source>
        <translation>Настройки</translation>
    </message>
    <message>
        <source>About</source>
        <translation>О программе</translation>
    </message>
    <message>
        <source>The client cannot start.</source>
        <translation>Не удалось запустить клиент.</translation>
    </message>
</context>
</TS>
