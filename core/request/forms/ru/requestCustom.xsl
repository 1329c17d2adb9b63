<?xml version="1.0" encoding="utf-8"?>
<xsl:stylesheet version="1.0" xmlns:xsl="http://www.w3.org/1999/XSL/Transform">

<xsl:import href="texts.xsl"/>

<xsl:variable name="title">Заявление на изготовление сертификата</xsl:variable>

<xsl:template name="statement">
  Прошу изготовить сертификат ключа проверки электронной подписи со следующими данными.
</xsl:template>

<xsl:template name="signatures">
  <xsl:call-template name="signature">
    <xsl:with-param name="who">Заявитель</xsl:with-param>
  </xsl:call-template>
</xsl:template>

</xsl:stylesheet>
