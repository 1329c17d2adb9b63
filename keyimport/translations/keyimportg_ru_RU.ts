<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="ru_RU">
<context>
    <name>CustomPasswordDialog</name>
    <message>
        <source>Password</source>
        <translation>Пароль</translation>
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
    <name>ImportPanel</name>
    <message>
        <source>Import private key</source>
        <translation>Импорт закрытого ключа</translation>
    </message>
    <message>
        <source>Private key</source>
        <translation>Закрытый ключ</translation>
    </message>
    <message>
        <source>Select private key</source>
        <translation>Выберите закрытый ключ</translation>
    </message>
    <message>
        <source>Key storage</source>
        <translation>Хранилище ключей</translation>
    </message>
    <message>
        <source>Select key storage</source>
        <translation>Выберите хранилище ключей</translation>
    </message>
    <message>
        <source>Import</source>
        <translation>Импортировать</translation>
    </message>
</context>
<context>
    <name>KeyActionPanel</name>
    <message>
        <source>Move private key</source>
        <translation>Перемещение закрытого ключа</translation>
    </message>
    <message>
        <source>Copy private key</source>
        <translation>Копирование закрытого ключа</translation>
    </message>
    <message>
        <source>Private key</source>
        <translation>Закрытый ключ</translation>
    </message>
    <message>
        <source>From storage</source>
        <translation>Из хранилища</translation>
    </message>
    <message>
        <source>Destination storage</source>
        <translation>В хранилище</translation>
    </message>
    <message>
        <source>Select key storage</source>
        <translation>Выберите хранилище ключей</translation>
    </message>
    <message>
        <source>Move</source>
        <translation>Переместить</translation>
    </message>
    <message>
        <source>Copy</source>
        <translation>Копировать</translation>
    </message>
</context>
<context>
    <name>KeyInfoPanel</name>
    <message>
        <source>Key container information</source>
        <translation>Сведения о ключевом контейнере</translation>
    </message>
    <message>
        <source>Key storage</source>
        <translation>Хранилище ключей</translation>
    </message>
    <message>
        <source>Private key</source>
        <translation>Закрытый ключ</translation>
    </message>
    <message>
        <source>Password expiration date</source>
        <translation>Пароль действует до</translation>
    </message>
    <message>
        <source>Close</source>
        <translation>Закрыть</translation>
    </message>
</context>
<context>
    <name>KeyPasswordDialog</name>
    <message>
        <source>Enter password for key container</source>
        <translation>Введите пароль ключевого контейнера</translation>
    </message>
    <message>
        <source>Enter key container password</source>
        <translation>Пароль ключевого контейнера</translation>
    </message>
    <message>
        <source>Continue</source>
        <translation>Продолжить</translation>
    </message>
    <message>
        <source>&quot;%1&quot;</source>
        <translation>«%1»</translation>
    </message>
</context>
<context>
    <name>KeyPicker</name>
    <message>
        <source>Select private key</source>
        <translation>Выбор закрытого ключа</translation>
    </message>
    <message>
        <source>Key</source>
        <translation>Ключ</translation>
    </message>
    <message>
        <source>Key storage</source>
        <translation>Хранилище ключей</translation>
    </message>
    <message>
        <source>Select key storage</source>
        <translation>Выберите хранилище ключей</translation>
    </message>
    <message>
        <source>Refresh</source>
        <translation>Обновить</translation>
    </message>
</context>
<context>
    <name>KeysStoragesModel</name>
    <message>
        <source>Failed to remove container. Storage %1 not found.</source>
        <translation>Не удалось удалить контейнер. Хранилище «%1» не найдено.</translation>
    </message>
    <message>
        <source>Failed to remove key container from storage</source>
        <translation>Не удалось удалить ключевой контейнер из хранилища</translation>
    </message>
    <message>
        <source>Failed to get key container from storage</source>
        <translation>Не удалось получить ключевой контейнер из хранилища</translation>
    </message>
    <message>
        <source>Failed to add key container in new storage</source>
        <translation>Не удалось добавить ключевой контейнер в новое хранилище</translation>
    </message>
    <message>
        <source>Key container successfully copied in new storage</source>
        <translation>Ключевой контейнер скопирован в новое хранилище</translation>
    </message>
    <message>
        <source>Failed to remove key container from current storage</source>
        <translation>Не удалось удалить ключевой контейнер из текущего хранилища</translation>
    </message>
    <message>
        <source>Key container successfully moved in new storage</source>
        <translation>Ключевой контейнер перемещён в новое хранилище</translation>
    </message>
    <message>
        <source>The key container is no longer in its place. The list is updated</source>
        <translation>Ключевого контейнера больше нет на прежнем месте. Список обновлён</translation>
    </message>
    <message>
        <source>Failed to read key container</source>
        <translation>Не удалось прочитать ключевой контейнер</translation>
    </message>
    <message>
        <source>This type of container is not supported</source>
        <translation>Тип контейнера не поддерживается</translation>
    </message>
    <message>
        <source>Wrong key password</source>
        <translation>Неверный пароль ключа</translation>
    </message>
    <message>
        <source>Failed to delete passwords</source>
        <translation>Не удалось удалить пароли</translation>
    </message>
    <message>
        <source>Unavailable</source>
        <translation>Неизвестно</translation>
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
    <name>Picker</name>
    <message>
        <source>No Data</source>
        <translation>Нет данных</translation>
    </message>
    <message>
        <source>Select</source>
        <translation>Выбрать</translation>
    </message>
</context>
<context>
    <name>PinDialog</name>
    <message>
        <source>PIN</source>
        <translation>PIN-код</translation>
    </message>
    <message>
        <source>Continue</source>
        <translation>Продолжить</translation>
    </message>
    <message>
        <source>Enter PIN</source>
        <translation>Введите PIN-код</translation>
    </message>
    <message>
        <source>Key storage</source>
        <translation>Хранилище ключей</translation>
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
    <name>SearchField</name>
    <message>
        <source>What do you want to find?</source>
        <translation>Что вы хотите найти?</translation>
    </message>
</context>
<context>
    <name>StoragePicker</name>
    <message>
        <source>Select destination key storage</source>
        <translation>Выбор хранилища для ключа</translation>
    </message>
    <message>
        <source>Storage</source>
        <translation>Хранилище</translation>
    </message>
    <message>
        <source>Refresh</source>
        <translation>Обновить</translation>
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
    <name>TouchRequest</name>
    <message>
        <source>Notification</source>
        <translation>Уведомление</translation>
    </message>
</context>
<context>
    <name>UnlockDialog</name>
    <message>
        <source>Enter PIN to get access to key storage</source>
        <translation>Введите PIN-код хранилища ключей</translation>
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
        <source>Key container management – Kavrel Velt Client</source>
        <translation>Управление ключевыми контейнерами – Kavrel Velt Client</translation>
    </message>
    <message>
        <source>Key container management
Kavrel Velt Client</source>
        <translation>Управление ключевыми контейнерами
Kavrel Velt Client</translation>
    </message>
    <message>
        <source>Technical support request</source>
        <translation>Запрос в техническую поддержку</translation>
    </message>
    <message>
        <source>Information</source>
        <translation>Информация</translation>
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
        <source>Import key</source>
        <translation>Импорт ключа</translation>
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
        <source>Private key import</source>
        <translation>Импорт закрытого ключа</translation>
    </message>
    <message>
        <source>You can place private key inside private key container</source>
        <translation>Закрытый ключ можно поместить в ключевой контейнер</translation>
    </message>
    <message>
        <source>Import</source>
        <translation>Импортировать</translation>
    </message>
    <message>
        <source>Key containers</source>
        <translation>Ключевые контейнеры</translation>
    </message>
    <message>
        <source>Info</source>
        <translation>Сведения</translation>
    </message>
    <message>
        <source>Refresh</source>
        <translation>Обновить</translation>
    </message>
    <message>
        <source>Copy</source>
        <translation>Копировать</translation>
    </message>
    <message>
        <source>Move</source>
        <translation>Переместить</translation>
    </message>
    <message>
        <source>Delete key</source>
        <translation>Удалить ключ</translation>
    </message>
    <message>
        <source>Confirmation</source>
        <translation>Подтверждение</translation>
    </message>
    <message>
        <source>Are you sure you want to delete the selected key?</source>
        <translation>Удалить выбранный ключ?</translation>
    </message>
    <message>
        <source>Delete saved passwords</source>
        <translation>Удалить сохранённые пароли</translation>
    </message>
    <message>
        <source>Delete key saved password</source>
        <translation>Удалить сохранённый пароль ключа</translation>
    </message>
    <message>
        <source>Would you like to delete saved password for selected key?</source>
        <translation>Удалить сохранённый пароль выбранного ключа?</translation>
    </message>
    <message>
        <source>Delete all saved passwords</source>
        <translation>Удалить все сохранённые пароли</translation>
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
        <source>keys are not listed without the PIN</source>
        <translation>ключи не показываются без PIN-кода</translation>
    </message>
    <message>
        <source>A certificate uses this key. Without the key, you can&apos;t connect with that certificate</source>
        <translation>Этот ключ нужен сертификату. Без ключа подключиться с этим сертификатом нельзя</translation>
    </message>
</context>
</TS>
