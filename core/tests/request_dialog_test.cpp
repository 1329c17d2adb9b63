/*
 * Runs the interactive certificate request dialog on a terminal and checks what it asks, what it
 * writes and how it ends. A script of prompts and answers goes through play, typeSymbols then
 * supplies the typing for the entropy, and after that the result and the files are examined. One
 * long script serves two tests: the first plays it to the end, the second breaks it off at each
 * question in turn. Another test follows the new keys into their storages, where they are loaded,
 * given a new password and deleted. Accounts, home directories and devices are involved, so the
 * tests are skipped without a machine of their own.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <filesystem>
#include <memory>
#include <utility>
#include <vector>

#include "core/keys/keystorage.h"
#include "core/messages/codes.h"
#include "core/request/genrequest.h"
#include "core/tests/ownmachine.h"
#include "core/tests/terminaldialog.h"
#include "k4proto/keys/pkey_container.h"
#include "testbed/certificates/openssl.h"
#include "testbed/machine/card.h"
#include "testbed/machine/stick.h"
#include "testbed/machine/tokens.h"

namespace fs = std::filesystem;
using testing::AllOf;
using testing::HasSubstr;

namespace {

/// Questions, or their ends, with what the user types. Null: that was no question yet.
using Script = std::vector<std::pair<const char*, const char*>>;

// An exit status keeps only the low eight bits, so the expected code is reduced in the same way.
constexpr int terminated = -kvr::result::terminatedByUser % 256;

class RequestDialog : public OwnMachine {
protected:
    /// The whole dialog. Answers the negative result.
    static int hold() {
        Context context;
        return -GenRequest(&context).generateInteractive();
    }
    // The group has to change first: once the user id is given up, the process may no longer
    // change its group. If either call fails, the dialog is not held at all and the result is -1.
    static int holdAsIvan() { return setgid(ivan) || setuid(ivan) ? -1 : hold(); }
    void SetUp() override {
        OwnMachine::SetUp();
        // Each test starts without the output of an earlier dialog but with an existing sent.req,
        // which the script needs to be told that the file already exists. When the test is
        // skipped, these commands must not run, as there is no separate machine then.
        if (!IsSkipped()) testbed::run("rm -f /home/ivan/paper.*; touch /home/ivan/sent.req");
    }
};

/// Up to the collection of entropy.
const Script everyQuestion = {
    {"Access server version (3 / 4 (default)): ", "5"},
    {"Access server version (3 / 4 (default)): ", ""},
    {"Enter number: ", "6"},
    {"Error: Invalid value\r\n", nullptr},
    {"Enter number: ", "1"},
    {"Surname: ", " Петрова\t"},
    {"Given name: ", ""},
    {"Common name: ", ""},
    {"This field is required!\r\nCommon name: ", "Анна Петрова"},
    {"Organization name: ", "Завод №5"},
    {"Field Organization name contains invalid characters\r\nOrganization name: ", ""},
    {"Organizational unit name: ", ""},
    {"Title: ", ""},
    {"Country (use the two-character country code, default is RU): ", "RUS"},
    {"Value is too long (> 2 symbols)\r\nCountry (use the two-character country code, default is "
     "RU): ",
     ""},
    {"State or province name: ", ""},
    {"Locality name: ", ""},
    {"Address: ", ""},
    {"E-mail address: ", "anna"},
    {"The E-mail address argument value 'anna' is invalid", nullptr},
    {"E-mail address: ", "\xe1\xed\xed\xe1@example.ru"},  // not in UTF-8
    {"Field contains invalid characters\r\nE-mail address: ", "anna@example.ru"},
    {"INN: ", ""},
    {"SNILS: ", "1234567890"},
    {"Incorrect symbols count (required 11)\r\nSNILS: ", "12345678901"},
    {"OGRN: ", ""},
    {"additional certificate request extensions? (y / n (default)): ", "maybe"},
    {"additional certificate request extensions? (y / n (default)): ", "YES"},
    {"Certificate signing (y / n (default)): ", ""},
    {"CRL sign (y / n (default)): ", "y"},
    {"Encipher only (y / n (default)): ", ""},
    {"Decipher only (y / n (default)): ", ""},
    {"TLS Web Server Authentication (y / n (default)): ", ""},
    {"Code Signing (y / n (default)): ", "y"},
    {"E-mail Protection (y / n (default)): ", ""},
    {"Time Stamping (y / n (default)): ", ""},
    {"OCSP Signing (y / n (default)): ", ""},
    {"purpose OIDs? (y / n (default)): ", "y"},
    {"purpose OID: ", "1.2.3,1.2.4"},
    {"Error: Invalid value\r\nEnter the custom extended key purpose OID: ", "1.2.3.4"},
    {"purpose OIDs? (y / n (default)): ", "n"},
    {"1 - KC1 (default), 2 - KC2, 3 - KC3: ", "2"},
    {"d - DER / p - PEM (default)): ", ""},
    {"filename (.req): ", "sent.req"},
    {"Error: Already exists\r\nEnter a certificate request filename (.req): ", "paper"},
    {"printable form for the certificate request? y / n (default): ", "Y"},
    {"Refresh - 0\r\nSystem - 1\r\nSelect a key storage: ", "0"},
    {"Refresh - 0\r\nSystem - 1\r\nSelect a key storage: ", "1"},
    {"Set a password: ", "Short"},
    {"Password is too short (< 6 symbols)", nullptr},
    {"Set a password: ", "password"},
    {"Password does not meet security requirements", nullptr},
    {"Set a password: ", "Key-pass1"},
    {"Repeat the password:", "Key-pass2"},
    {"Passwords are not match", nullptr},
    {"Set a password: ", "Key-pass1"},
    {"Repeat the password:", "Key-pass1"},
    {"Enter a key container name (default Анна Петрова (", ""},
};

// Plays the entries from one iterator up to, but not including, the other, so a caller can stop
// just before a chosen question.
void play(TerminalDialog& dialog, Script::const_iterator from, Script::const_iterator to) {
    for (; from != to; ++from) {
        // Waiting for the text first ties each answer to its question. An entry with a null answer
        // is a message that is only waited for.
        dialog.expect(from->first);
        if (from->second) dialog.type(std::string(from->second) + "\n");
    }
}

TEST_F(RequestDialog, EndsWithARequest) {
    TerminalDialog dialog(holdAsIvan);
    play(dialog, everyQuestion.begin(), everyQuestion.end());
    // The script ends where the entropy is collected, and nothing further is printed until enough
    // has been typed.
    typeSymbols(dialog);
    dialog.expect(
        "Generating certificate request...\r\n"
        "Certificate request has been successfully created\r\n"
        "Printable form for the certificate request has been successfully created\r\n");
    EXPECT_EQ(dialog.result(), 0);

    // The request is read back with OpenSSL, so the signature and the fields are judged by a
    // program other than the one that wrote them. The surname was typed with a blank and a tab
    // around it and must appear without them. The fields left empty do not appear between the
    // others, and KC2 comes from the answer "2".
    EXPECT_THAT(
        testbed::run("openssl req -engine gost -verify -noout -text -nameopt utf8,sep_comma_plus "
                     "-in /home/ivan/paper.req"),
        AllOf(HasSubstr("verify OK"),
              HasSubstr(
                  "CN=Анна Петрова,SN=Петрова,emailAddress=anna@example.ru,C=RU,SNILS=12345678901"),
              HasSubstr("CRL Sign"), HasSubstr("Code Signing, 1.2.3.4"),
              HasSubstr("Signing Tool KC2")));
    EXPECT_TRUE(fs::exists("/home/ivan/paper.html"));
    // The key file is as long as the 905 bytes of the key and the default container name together.
    // Only the length of the name is used, so the time in it may be any other of the same width.
    EXPECT_EQ(testbed::read("/home/ivan/.kvr/key/0000/key").size(),
              905 + std::string("Анна Петрова (25-12-2026 10:00:00)").size());
}

/// What becomes of a key later: it gets a new password and is deleted. Cards keep theirs.
void useKey(KeyStorage& storage, int index, bool stays) {
    const K4SecContainer old(std::string_view("Key-pass1")), fresh(std::string_view("Key-pass2"));
    const auto container = crypto::createPcks15Container();
    // Reads the key from the storage into the container again, so a call after Update shows what
    // was really stored and not what was left in memory.
    const auto load = [&] {
        SecContainer bytes;
        return storage.Get(bytes, index, 905) == 905 &&
               container->load({bytes.begin(), bytes.end()});
    };
    ASSERT_TRUE(load());
    ASSERT_EQ(container->changePassword(old, fresh), crypto::cryptoError::NoError);
    const auto& bytes = container->getBinary();
    const SecContainer key(std::string_view(bytes.data(), bytes.size()));
    // The changed key goes back to the same index, under the name that the dialog gave it.
    EXPECT_GE(storage.Update(KeyStorage::makeContainer(key, "Main key"), index, -1), 0);

    ASSERT_TRUE(load());
    K4MaskedSecContainer<32> plain;
    // The old password must fail on the stored key, which proves that the change reached the
    // storage.
    EXPECT_EQ(container->extractPkey(plain, old), crypto::cryptoError::WrongPassword);
    EXPECT_EQ(container->extractPkey(plain, fresh), crypto::cryptoError::NoError);
    // Where the key stays, Del answers -1 and the key can still be loaded; elsewhere Del answers 0
    // and loading fails.
    EXPECT_EQ(storage.Del(index), stays ? -1 : 0);
    EXPECT_EQ(load(), stays);
}

TEST_F(RequestDialog, PutsTheKeyWhereTheUserWants) {
    // The stick, the card and the tokens are declared before the cases, so they exist when the
    // dialogs are made and outlast them.
    const testbed::Stick stick("stick");
    const testbed::Card card;
    const testbed::Tokens tokens;
    const std::string token = tokens.add("1234"), cardPin(card.pin);
    struct Case {
        std::string answers;  // which storage, and its PIN
        StorageType type;
        std::string path, pin;
        int result = 0;
        // The initializer gives each case a dialog of its own, so all five exist side by side
        // before the first one is answered.
        std::unique_ptr<TerminalDialog> dialog = std::make_unique<TerminalDialog>(hold);
    } cases[] = {
        {"1\n", KeyStorage::FS, "", ""},
        {"2\n", KeyStorage::USB_FLASH, stick.path, ""},
        {"3\n" + cardPin + "\n", KeyStorage::RUTOKEN, card.serial, cardPin},
        {"4\n1234\n", KeyStorage::ESMART, token, "1234"},
        {"4\n4321\n", KeyStorage::ESMART, token, "1234", -kvr::result::keyStorageNotOpened % 256},
    };
    // The empty lines accept what the dialog offers by default. The request file is named after
    // the number of the storage type, which is how the check below finds it. The storage number
    // and PIN come next, then the password twice and the name of the key container.
    for (const Case& one : cases) {
        // All at once: a user may type ahead.
        one.dialog->type("\n\n\n\nМир" + std::string(14, '\n') + "/tmp/" +
                         std::to_string(one.type) + "\n\n" + one.answers +
                         "Key-pass1\nKey-pass1\nMain key\n");
    }
    for (const Case& one : cases) {
        SCOPED_TRACE(one.answers);
        typeSymbols(*one.dialog);
        EXPECT_EQ(one.dialog->result(), one.result);
        Context context;
        std::vector<KeyStorage::key_param> keys;
        // The listing must succeed exactly when the dialog did. The case with the mistyped PIN
        // 4321 is listed with the right PIN and must still answer false. It shares its token with
        // the case before, whose key useKey has deleted by then, so the order of these two
        // matters.
        ASSERT_EQ(KeyStorage::keyContainerList(&context, one.path, one.type, one.pin, keys),
                  one.result == 0);
        // Without a key there is no request to verify, and keys[0] below would be out of range.
        if (one.result) continue;
        EXPECT_THAT(testbed::run("openssl req -engine gost -verify -noout -in /tmp/" +
                                 std::to_string(one.type) + ".req"),
                    HasSubstr("verify OK"));
        EXPECT_EQ(keys[0].name, "Main key");
        const std::unique_ptr<KeyStorage> storage(
            KeyStorage::Open(&context, one.path, one.pin, one.type));
        // Only the card, which is the RUTOKEN case, is expected to keep its key after Del.
        useKey(*storage, keys[0].index, one.type == KeyStorage::RUTOKEN);
    }
}

TEST_F(RequestDialog, EndsAtEveryQuestionWhenTheUserWants) {
    for (auto question = everyQuestion.begin(); question != everyQuestion.end(); ++question) {
        // Messages without an answer are no place to stop, as the dialog does not wait for input
        // there.
        if (!question->second) continue;
        // These are the characters a terminal sends for Ctrl-C and Ctrl-D. Either one ends the
        // dialog, so a new one is played from the start for each pair of question and character.
        for (const char* end : {"\x03", "\x04"}) {
            SCOPED_TRACE(question->first);
            TerminalDialog dialog(holdAsIvan);
            play(dialog, everyQuestion.begin(), question);
            dialog.expect(question->first);
            // No line end follows: the character alone must be enough.
            dialog.type(end);
            EXPECT_EQ(dialog.result(), terminated);
            // The terminal must show typed text again afterwards, also when the dialog stopped at
            // a password.
            EXPECT_TRUE(dialog.echoes());
        }
    }
}

TEST_F(RequestDialog, AsksWhatTheSubjectIsToTell) {
    // The kind of subject decides which questions come and in which order. Subject 2 is offered a
    // common name made of surname and given name, "Ким Ян", and accepts it; subject 4 types "Ян"
    // instead. An empty country becomes RU. Subject 5 enters an INN of 10 digits, which is filled
    // up with two zeros in front to 12: 1234567890 becomes 001234567890.
    const struct {
        int subject;
        Script script;
        const char* told;
    } cases[] = {
        {2,
         {{"Surname: ", "Ким"},
          {"Given name: ", "Ян"},
          {"Common name (default: Ким Ян): ", ""},
          {"Organization name: ", "Мир"},
          {"unit name: ", ""},
          {"Title: ", ""},
          {"default is RU): ", "KZ"},
          {"province name: ", ""},
          {"Locality name: ", ""},
          {"Address: ", ""},
          {"E-mail address: ", ""},
          {"INN: ", ""},
          {"SNILS: ", "12345678901"}},
         "Ким Ян,Мир,KZ,,12345678901,,"},
        {4,
         {{"Surname: ", "Ким"},
          {"Given name: ", "Ян"},
          {"Common name (default: Ким Ян): ", "Ян"},
          {"default is RU): ", ""},
          {"province name: ", ""},
          {"Locality name: ", ""},
          {"Address: ", ""},
          {"E-mail address: ", ""},
          {"INN: ", ""},
          {"SNILS: ", "12345678901"},
          {"OGRNIP: ", "123456789012345"}},
         "Ян,,RU,,12345678901,,123456789012345"},
        {5,
         {{"Common name: ", "Мир"},
          {"Organization name: ", ""},
          {"default is RU): ", ""},
          {"province name: ", "Тува"},
          {"Locality name: ", "Кызыл"},
          {"Address: ", "ул. Мира"},
          {"INN: ", "1234567890"},
          {"OGRN: ", "1234567890123"}},
         "Мир,,RU,001234567890,,1234567890123,"},
    };
    for (const auto& [subject, script, told] : cases) {
        TerminalDialog dialog([subject = subject] {
            CertRequestData data;
            data.subjectType = subject;
            // A failure ends the dialog with 1 before anything is told, so both checks below would
            // notice it.
            if (GenRequest(nullptr).fillK4Creds(data)) return 1;
            // The data exists only inside the dialog, so it is printed as one line for the test to
            // read. Empty fields keep their commas, which shows which field a value landed in.
            std::cout << "told " << data.commonName << ',' << data.organizationName << ','
                      << data.countryName << ',' << data.inn << ',' << data.snils << ','
                      << data.ogrn << ',' << data.ogrnip << std::endl;
            return 0;
        });
        play(dialog, script.begin(), script.end());
        // The dialog writes a bare newline, and the terminal puts the carriage return in front of
        // it.
        dialog.expect(std::string("told ") + told + "\r\n");
        EXPECT_EQ(dialog.result(), 0);
    }
}

}  // namespace
