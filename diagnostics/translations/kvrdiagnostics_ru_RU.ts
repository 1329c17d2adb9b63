<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="ru_RU">
<context>
    <name>DiagnosticModel</name>
    <message>
        <source>ZIP-files</source>
        <translation>Файлы ZIP</translation>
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
    <name>main</name>
    <message>
        <source>Diagnostics data collection – Kavrel Velt Client</source>
        <translation>Сбор диагностических данных – Kavrel Velt Client</translation>
    </message>
    <message>
        <source>Diagnostics data collection
Kavrel Velt Client</source>
        <translation>Сбор диагностических данных
Kavrel Velt Client</translation>
    </message>
    <message>
        <source>Diagnostic data</source>
        <translation>Диагностические данные</translation>
    </message>
    <message>
        <source>For extended diagnostics, please include dump files in export</source>
        <translation>Для расширенной диагностики добавьте файлы дампов</translation>
    </message>
    <message>
        <source>Include dump files in export</source>
        <translation>Добавить файлы дампов</translation>
    </message>
    <message>
        <source>Export</source>
        <translation>Экспортировать</translation>
    </message>
    <message>
        <source>Diagnostics information export in progress...</source>
        <translation>Диагностические данные экспортируются...</translation>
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
        <source>Diagnostic data has been successfully exported</source>
        <translation>Диагностические данные экспортированы</translation>
    </message>
    <message>
        <source>Failed to export diagnostic data</source>
        <translation>Не удалось экспортировать диагностические данные</translation>
    </message>
    <message>
        <source>Canceled by user</source>
        <translation>Отменено пользователем</translation>
    </message>
    <message>
        <source>Is the disk full or write-protected?</source>
        <translation>Не переполнен ли диск и не защищён ли он от записи?</translation>
    </message>
</context>
</TS>
