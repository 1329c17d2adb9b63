<?xml version="1.0" encoding="utf-8"?>
<xsl:stylesheet version="1.0" xmlns:xsl="http://www.w3.org/1999/XSL/Transform">

<xsl:import href="../form.xsl"/>

<xsl:variable name="language">ru</xsl:variable>
<xsl:variable name="key">Ключ проверки электронной подписи и запрос на сертификат</xsl:variable>
<xsl:variable name="date">«___» ____________ 20___ г.</xsl:variable>
<xsl:variable name="signatureHint">подпись</xsl:variable>
<xsl:variable name="nameHint">фамилия, имя, отчество</xsl:variable>

<xsl:template mode="label" match="Param[@id='CommonName']">Общее имя</xsl:template>
<xsl:template mode="label" match="Param[@id='Surname']">Фамилия</xsl:template>
<xsl:template mode="label" match="Param[@id='GivenName']">Имя, отчество</xsl:template>
<xsl:template mode="label" match="Param[@id='Organization']">Организация</xsl:template>
<xsl:template mode="label" match="Param[@id='Department']">Подразделение</xsl:template>
<xsl:template mode="label" match="Param[@id='Title']">Должность</xsl:template>
<xsl:template mode="label" match="Param[@id='INN']">ИНН</xsl:template>
<xsl:template mode="label" match="Param[@id='SNILS']">СНИЛС</xsl:template>
<xsl:template mode="label" match="Param[@id='OGRN']">ОГРН</xsl:template>
<xsl:template mode="label" match="Param[@id='OGRNIP']">ОГРНИП</xsl:template>
<xsl:template mode="label" match="Param[@id='Country']">Страна</xsl:template>
<xsl:template mode="label" match="Param[@id='Region']">Область, край или республика</xsl:template>
<xsl:template mode="label" match="Param[@id='City']">Населённый пункт</xsl:template>
<xsl:template mode="label" match="Param[@id='Address']">Адрес</xsl:template>
<xsl:template mode="label" match="Param[@id='EMail']">Адрес электронной почты</xsl:template>
<xsl:template mode="label" match="Param[@id='KeyData']">Ключ проверки подписи</xsl:template>
<xsl:template mode="label" match="Param[@id='KeyHash']">Хеш-код запроса</xsl:template>
<xsl:template mode="label" match="Param[@id='RequestHash']">Подпись запроса</xsl:template>

</xsl:stylesheet>
