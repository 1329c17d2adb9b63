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
    <name>main</name>
    <message>
        <source>Diagnostics data collection – Kavrel Velt Client</source>
        <translation>Сбор диагностических данных – Kavrel Velt Client</translation>
    </message>
</context>
</TS>
