<?xml version="1.0" encoding="utf-8"?>
<xsl:stylesheet version="1.0" xmlns:xsl="http://www.w3.org/1999/XSL/Transform">

<xsl:import href="../form.xsl"/>

<xsl:variable name="language">en</xsl:variable>
<xsl:variable name="key">Public key and certificate request</xsl:variable>
<xsl:variable name="date">Date: ___________________</xsl:variable>
<xsl:variable name="signatureHint">signature</xsl:variable>
<xsl:variable name="nameHint">full name</xsl:variable>

<xsl:template mode="label" match="Param[@id='CommonName']">Common name</xsl:template>
<xsl:template mode="label" match="Param[@id='Surname']">Surname</xsl:template>
<xsl:template mode="label" match="Param[@id='GivenName']">Given name</xsl:template>
<xsl:template mode="label" match="Param[@id='Organization']">Organization</xsl:template>
<xsl:template mode="label" match="Param[@id='Department']">Organizational unit</xsl:template>
<xsl:template mode="label" match="Param[@id='Title']">Title</xsl:template>
<xsl:template mode="label" match="Param[@id='INN']">INN</xsl:template>
<xsl:template mode="label" match="Param[@id='SNILS']">SNILS</xsl:template>
<xsl:template mode="label" match="Param[@id='OGRN']">OGRN</xsl:template>
<xsl:template mode="label" match="Param[@id='OGRNIP']">OGRNIP</xsl:template>
<xsl:template mode="label" match="Param[@id='Country']">Country</xsl:template>
<xsl:template mode="label" match="Param[@id='Region']">State or province</xsl:template>
<xsl:template mode="label" match="Param[@id='City']">Locality</xsl:template>
<xsl:template mode="label" match="Param[@id='Address']">Address</xsl:template>
<xsl:template mode="label" match="Param[@id='EMail']">E-mail address</xsl:template>
<xsl:template mode="label" match="Param[@id='KeyData']">Public key</xsl:template>
<xsl:template mode="label" match="Param[@id='KeyHash']">Hash of the request</xsl:template>
<xsl:template mode="label" match="Param[@id='RequestHash']">Signature of the request</xsl:template>

</xsl:stylesheet>
