<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="ru_RU">
<context>
    <name>KeysStoragesModel</name>
    <message>
        <source>Failed to remove container. Storage %1 not found.</source>
        <translation>Не удалось удалить контейнер. Хранилище %1 не найдено.</translation>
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
        <translation>Контейнеры этого типа не поддерживаются</translation>
    </message>
    <message>
        <source>Wrong key password</source>
        <translation>Неверный пароль ключа</translation>
    </message>
    <message>
        <source>Unavailable</source>
        <translation>Недоступно</translation>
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
</context>
</TS>
