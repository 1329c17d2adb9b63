<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="en" sourcelanguage="en">
<context>
    <name>KeysStoragesModel</name>
    <message>
        <source>Failed to add key container in new storage</source>
        <translation>Failed to add key container to new storage</translation>
    </message>
    <message>
        <source>Key container successfully copied in new storage</source>
        <translation>Key container successfully copied to new storage</translation>
    </message>
    <message>
        <source>Key container successfully moved in new storage</source>
        <translation>Key container successfully moved to new storage</translation>
    </message>
</context>
<context>
    <name>iButton</name>
    <message>
        <source>Touch identificator...</source>
        <translation>Touch the reader with the identifier...</translation>
    </message>
</context>
</TS>
