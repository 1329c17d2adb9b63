<?xml version="1.0" encoding="utf-8"?>
<xsl:stylesheet version="1.0" xmlns:xsl="http://www.w3.org/1999/XSL/Transform">

<xsl:import href="texts.xsl"/>

<xsl:variable name="title">Application of an individual for a certificate</xsl:variable>

<xsl:template name="statement">
  I apply for a certificate of the public key below in my name, with the following data.
</xsl:template>

<xsl:template name="signatures">
  <xsl:call-template name="signature">
    <xsl:with-param name="who">Applicant</xsl:with-param>
    <xsl:with-param name="name" select="concat(Param[@id='Surname'], ' ', Param[@id='GivenName'])"/>
  </xsl:call-template>
</xsl:template>

</xsl:stylesheet>
