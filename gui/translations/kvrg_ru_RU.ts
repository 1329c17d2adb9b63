<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="ru_RU">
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
    <name>ChooseAccessServerDialog</name>
    <message>
        <source>Establishing a connection</source>
        <translation>Установка соединения</translation>
    </message>
    <message>
        <source>Connect</source>
        <translation>Подключить</translation>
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
    <name>CustomPasswordDialog</name>
    <message>
        <source>Password</source>
        <translation>Пароль</translation>
    </message>
    <message>
        <source>Wrong password. Attempts left:</source>
        <translation>Неверный пароль. Осталось попыток:</translation>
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
        <source>Confirm password</source>
        <translation>Подтверждение пароля</translation>
    </message>
    <message>
        <source>Save password</source>
        <translation>Сохранить пароль</translation>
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
        <source>Wrong password. Attempts left:</source>
        <translation>Неверный пароль. Осталось попыток:</translation>
    </message>
    <message>
        <source>Save password</source>
        <translation>Сохранить пароль</translation>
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
        <translation>Подключить</translation>
    </message>
    <message>
        <source>Skip</source>
        <translation>Пропустить</translation>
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
        <source>Enter password for key container</source>
        <translation>Введите пароль ключевого контейнера</translation>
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
        <source>Connecting state</source>
        <translation>Состояние подключения</translation>
    </message>
    <message>
        <source>CRL</source>
        <translation>Списки отзыва</translation>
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
        <translation>Кол-во: </translation>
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
        <source>Profile saving</source>
        <translation>Сохранение профиля</translation>
    </message>
    <message>
        <source>Profile name or access server address is required</source>
        <translation>Укажите имя профиля или адрес сервера доступа</translation>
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
        <translation>По выбранному профилю установлено соединение. Изменять его сейчас нельзя</translation>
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
        <translation>Отменить выбор профиля «%1» по умолчанию?</translation>
    </message>
    <message>
        <source>Set profile &quot;%1&quot; as default instead of profile &quot;%2&quot;?</source>
        <translation>Сделать профилем по умолчанию «%1» вместо «%2»?</translation>
    </message>
    <message>
        <source>Unset</source>
        <translation>Отменить выбор</translation>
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
    <message>
        <source>Certificate &quot;%1&quot; has been expired.</source>
        <translation>Срок действия сертификата «%1» истёк.</translation>
    </message>
    <message>
        <source>Certificate &quot;%1&quot; expires in %2 day(s).</source>
        <translation>Срок действия сертификата «%1» истекает через %2 дн.</translation>
    </message>
    <message>
        <source>Private key for certificate &quot;%1&quot; has been expired. Connection to RAS is unavailable. Contact your system administrator.</source>
        <translation>Срок действия закрытого ключа сертификата «%1» истёк. Подключение к серверу доступа невозможно. Обратитесь к системному администратору.</translation>
    </message>
    <message>
        <source>%1 certificate private key expires in %2 day(s). You will not be able to connect to Access Server / TLS Server / protected resources! Please contact your system administrator.</source>
        <translation>Срок действия закрытого ключа сертификата %1 истекает через %2 дн. Вы не сможете подключаться к серверу доступа, TLS-серверу и защищённым ресурсам! Обратитесь к системному администратору.</translation>
    </message>
    <message>
        <source>Error</source>
        <translation>Ошибка</translation>
    </message>
</context>
<context>
    <name>Questions</name>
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
</context>
<context>
    <name>RequestMasterPanel</name>
    <message>
        <source>Certificate request</source>
        <translation>Запрос на сертификат</translation>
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
        <source>Address does not match required format</source>
        <translation>Адрес указан в неверном формате</translation>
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
    <message>
        <source>Continue</source>
        <translation>Продолжить</translation>
    </message>
</context>
<context>
    <name>StoredPasswordField</name>
    <message>
        <source>Password must be no less then %1 characters long</source>
        <translation>Пароль должен содержать не менее %1 символов</translation>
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
</context>
</TS>
