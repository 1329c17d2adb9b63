<?xml version="1.0" encoding="utf-8"?>
<!-- The layout of all forms. A form adds its words: the title, the statement and who signs. Labels come
     from texts.xsl of its language. -->
<xsl:stylesheet version="1.0" xmlns:xsl="http://www.w3.org/1999/XSL/Transform">

<xsl:output method="html" encoding="utf-8" doctype-system="about:legacy-compat" indent="no"/>

<xsl:template match="/Request">
  <html lang="{$language}">
    <head>
      <title><xsl:value-of select="$title"/></title>
      <style>
        @page { size: A4; margin: 15mm 15mm 15mm 25mm }
        body { max-width: 170mm; margin: auto; font: 11pt/1.35 "PT Serif", "Liberation Serif", serif }
        h1 { margin: 0 0 4mm; font-size: 14pt; text-align: center }
        h2 { margin: 5mm 0 1mm; font-size: 11pt }
        table { width: 100%; border-collapse: collapse }
        .data th, .data td { padding: 1mm 2mm; border: .25mm solid #888; text-align: left; vertical-align: top }
        .data th { width: 32%; font-weight: normal }
        .data td { overflow-wrap: anywhere }
        .data pre { width: 40ch; margin: 0; white-space: normal; font: 10pt/1.4 "PT Mono", "Liberation Mono", monospace }
        .signature { width: calc(100% + 6mm); margin: 10mm -3mm 6mm; break-inside: avoid }
        .signature { border-collapse: separate; border-spacing: 3mm 0 }
        .signature td { padding: 0; vertical-align: bottom }
        .signature td + td { border-bottom: .25mm solid; text-align: center }
        .signature .hint td { border: none; font-size: 8pt }
      </style>
    </head>
    <body>
      <h1><xsl:value-of select="$title"/></h1>
      <p><xsl:call-template name="statement"/></p>
      <table class="data">
        <xsl:apply-templates select="Param[@id='CommonName']"/>
        <xsl:apply-templates select="Param[@id='Surname']"/>
        <xsl:apply-templates select="Param[@id='GivenName']"/>
        <xsl:apply-templates select="Param[@id='Organization']"/>
        <xsl:apply-templates select="Param[@id='Department']"/>
        <xsl:apply-templates select="Param[@id='Title']"/>
        <xsl:apply-templates select="Param[@id='INN']"/>
        <xsl:apply-templates select="Param[@id='SNILS']"/>
        <xsl:apply-templates select="Param[@id='OGRN']"/>
        <xsl:apply-templates select="Param[@id='OGRNIP']"/>
        <xsl:apply-templates select="Param[@id='Country']"/>
        <xsl:apply-templates select="Param[@id='Region']"/>
        <xsl:apply-templates select="Param[@id='City']"/>
        <xsl:apply-templates select="Param[@id='Address']"/>
        <xsl:apply-templates select="Param[@id='EMail']"/>
      </table>
      <h2><xsl:value-of select="$key"/></h2>
      <table class="data">
        <xsl:apply-templates select="Param[@id='KeyData']"/>
        <xsl:apply-templates select="Param[@id='KeyHash']"/>
        <xsl:apply-templates select="Param[@id='RequestHash']"/>
      </table>
      <xsl:call-template name="signatures"/>
    </body>
  </html>
</xsl:template>

<!-- What the request does not name has no line. -->
<xsl:template match="Param[not(normalize-space())]"/>

<xsl:template match="Param">
  <tr>
    <th><xsl:apply-templates select="." mode="label"/></th>
    <td><xsl:value-of select="."/></td>
  </tr>
</xsl:template>

<!-- Bytes stand with the algorithm that they belong to, in groups that can be compared by eye. -->
<xsl:template match="Param[@id='KeyData' or @id='KeyHash' or @id='RequestHash'][normalize-space()]">
  <tr>
    <th>
      <xsl:apply-templates select="." mode="label"/>
      <br/>
      <xsl:value-of select="../Param[@id = concat(current()/@id, 'Alg')]"/>
    </th>
    <td>
      <pre>
        <xsl:call-template name="groups">
          <xsl:with-param name="digits" select="."/>
        </xsl:call-template>
      </pre>
    </td>
  </tr>
</xsl:template>

<xsl:template name="groups">
  <xsl:param name="digits"/>
  <xsl:value-of select="substring($digits, 1, 4)"/>
  <xsl:if test="string-length($digits) &gt; 4">
    <xsl:text> </xsl:text>
    <xsl:call-template name="groups">
      <xsl:with-param name="digits" select="substring($digits, 5)"/>
    </xsl:call-template>
  </xsl:if>
</xsl:template>

<!-- A line to sign on. The name is filled in when the request has it. -->
<xsl:template name="signature">
  <xsl:param name="who"/>
  <xsl:param name="name"/>
  <table class="signature">
    <tr>
      <td style="width: 30%"><xsl:value-of select="$who"/></td>
      <td style="width: 22%"/>
      <td><xsl:value-of select="$name"/></td>
    </tr>
    <tr class="hint">
      <td/>
      <td><xsl:value-of select="$signatureHint"/></td>
      <td><xsl:value-of select="$nameHint"/></td>
    </tr>
  </table>
  <p><xsl:value-of select="$date"/></p>
</xsl:template>

</xsl:stylesheet>
