<?xml version="1.0" encoding="utf-8"?>
<xsl:stylesheet version="1.0" xmlns:xsl="http://www.w3.org/1999/XSL/Transform">

<xsl:import href="texts.xsl"/>

<xsl:variable name="title">Application of a legal entity’s representative for a certificate</xsl:variable>

<xsl:template name="statement">
  I apply for a certificate of the public key below with the following data. I act for the legal entity
  under the power of attorney No.&#160;____________ of&#160;___________________.
</xsl:template>

<xsl:template name="signatures">
  <xsl:call-template name="signature">
    <xsl:with-param name="who">Representative</xsl:with-param>
    <xsl:with-param name="name" select="concat(Param[@id='Surname'], ' ', Param[@id='GivenName'])"/>
  </xsl:call-template>
</xsl:template>

</xsl:stylesheet>
