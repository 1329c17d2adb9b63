<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<!-- The sources are in English. This catalogue only tells that the language is there. -->
<TS version="2.1" language="en" sourcelanguage="en">
<context>
    <name>TWPopup</name>
    <message>
        <source>OK</source>
        <translation>OK</translation>
    </message>
</context>
</TS>
