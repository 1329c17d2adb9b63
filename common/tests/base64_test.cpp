#include "common/base64.h"

#include <gtest/gtest.h>

namespace {

std::string encode(std::string_view text) {
    return kvr::encode64({reinterpret_cast<const unsigned char*>(text.data()), text.size()});
}

TEST(Base64, TheStandardsExamplesConvertBothWays) {
    const struct {
        std::string_view bytes, text;
    } cases[] = {
        {"", ""},
        {"f", "Zg=="},
        {"fo", "Zm8="},
        {"foo", "Zm9v"},
        {"foob", "Zm9vYg=="},
        {"fooba", "Zm9vYmE="},
        {"foobar", "Zm9vYmFy"},
        {"\xfb\xff\xfe", "+//+"},
    };
    for (const auto& [bytes, text] : cases) {
        EXPECT_EQ(encode(bytes), text);
        EXPECT_EQ(kvr::decode64(text), bytes);
    }
}

TEST(Base64, DecodingEndsQuietlyAtWhatIsNotBase64) {
    const struct {
        std::string_view text, bytes;
    } cases[] = {
        {"Zm9vYg", "foob"}, {"Zm9vYmE", "fooba"}, {"Zm9v\nYmFy", "foo"}, {"Zm9v YmFy", "foo"},
        {"Z", ""},          {"Zm9vY", "foo"},     {"=Zm9v", ""},         {"Zm9v\xD0\x96", "foo"},
    };
    for (const auto& [text, bytes] : cases) EXPECT_EQ(kvr::decode64(text), bytes) << text;
}

TEST(Base64, CertificatesAndBundlesAreReadFromTheirText) {
    for (const std::string text :
         {"Zm9vYmFy", "Zm9v\nYmFy\n", "-----BEGIN CERTIFICATE-----\r\nZm9v\r\nYmFy\r\n",
          "Issuer: foo\n-----BEGIN PKCS7-----\nZm9vYmFy\n-----END PKCS7-----\n"}) {
        const auto der = kvr::convertPEMtoDER(text);
        EXPECT_EQ(std::string(der.begin(), der.end()), "foobar") << text;
    }
}

}  // namespace
