#include "core/config/xml.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>
#include <functional>
#include <stdexcept>

#include "core/users/safefile.h"

namespace fs = std::filesystem;

namespace {

std::string stored(std::string_view text) {
    XMLTag root;
    root.Load(text);
    return root.Store();
}

TEST(XmlTag, WritesOneElementALineAndReadsItBack) {
    const std::string text =
        "<CONFIG>\n"
        "\t<PARAMETERS>\n"
        "\t\t<MTU>1450</MTU>\n"
        "\t\t<NOTE> kept &amp; as it is </NOTE>\n"
        "\t</PARAMETERS>\n"
        "\t<ACCOUNTS>\n"
        "</ACCOUNTS>\n"
        "</CONFIG>\n";
    EXPECT_EQ(stored(text), text);
}

TEST(XmlTag, LoadsWhatIsNotWellFormed) {
    const struct {
        std::string text, stored;
    } cases[] = {
        {"", "<></>\n"},
        {"before <R>1</R> after <S>2</S>", "<R>1</R>\n"},
        // an element with nothing in it is gone, text beside elements as well
        {"<R><B>1</B> text <C></C></R>", "<R>\n\t<B>1</B>\n</R>\n"},
        {"<R><A>x<y</A></R>", "<R>\n\t<A>x<y</A>\n</R>\n"},
        {"<R><A>x<y>z</A><B>2</B></R>", "<R>\n\t<A>x<y>z</A>\n\t<B>2</B>\n</R>\n"},
        {"<R><A>1<B>2</B></R>", "<R>\n\t<B>2</B>\n</R>\n"},
        // the first end tag of a name closes the outer element
        {"<R><A><A>1</A></A></R>", "<R>\n\t<A><A>1</A>\n</R>\n"},
        {"<R a=\"1\">2</R a=\"1\">", "<R a=\"1\">2</R a=\"1\">\n"},
    };
    for (const auto& [text, expected] : cases) EXPECT_EQ(stored(text), expected) << text;
}

TEST(XmlTag, SurvivesAnyDepth) {
    std::string begin, end;
    for (int i = 0; i < 30000; ++i) {
        const std::string name = std::to_string(i) + ">";
        begin += "<" + name;
        end.insert(0, "</" + name);
    }
    const std::string text = begin + "x" + end;
    EXPECT_NE(stored(text).find("<29999>x</29999>"), std::string::npos);

    // Not a copy at each level
    XMLTag root;
    ASSERT_TRUE(root.Load(text));
    std::size_t held = 0;
    for (const XMLTag* tag = &root; tag;
         tag = tag->children.empty() ? nullptr : &tag->children.front())
        held += tag->value.size();
    EXPECT_LT(held, text.size());
}

TEST(XmlTag, ATextFullOfBeginningsTakesNoTime) {
    std::string text = "<R>";
    for (int i = 0; i < 300000; ++i) text += "<a>";
    EXPECT_EQ(stored(text + "</R>"), text + "</R>\n");
}

TEST(XmlTag, AnEmptiedElementStays) {
    XMLTag root("R");
    XMLTag& section = root.Add(XMLTag("S"));
    section.Add({"A", "1"});
    section.Add({"B", "2"});
    section.Add({"A", "3"});
    EXPECT_EQ(*section.TextOf("A"), "1");
    EXPECT_EQ(section.TextOf("a"), nullptr);
    for (const char* name : {"A", "B"})
        for (const XMLTag* tag : section.FindTag(name)) section.Del(tag);
    EXPECT_EQ(root.Store(), "<R>\n\t<S>\n</S>\n</R>\n");
}

class XmlFile : public testing::Test {
protected:
    XmlFile() : path(fs::path(testing::TempDir()) / ("xml-" + std::to_string(getpid()))) {}
    ~XmlFile() override { fs::remove_all(path); }

    static std::string complaint(const std::function<void()>& action) {
        try {
            action();
            return "none";
        } catch (const std::runtime_error& error) {
            return error.what();
        }
    }

    const std::string path;
};

TEST_F(XmlFile, IsStoredOnceForEachLoad) {
    XML xml(path);
    EXPECT_EQ(complaint([&] { xml.Load(); }), "file not found");
    EXPECT_EQ(complaint([&] { xml.Store(); }), "locked");
    safefile::replaceFile(path, "");
    xml.Load();
    xml.root.Add({"A", "1"});
    xml.Load();
    xml.Store();
    EXPECT_EQ(safefile::readFile(path), "<>\n\t<A>1</A>\n</>\n");
    EXPECT_EQ(complaint([&] { xml.Store(); }), "locked");

    xml.Load();
    fs::remove(path);
    fs::create_directory(path);
    EXPECT_EQ(complaint([&] { xml.Store(); }), "open failed");
    EXPECT_EQ(complaint([&] { XML(path).Load(); }), "file not found");
}

TEST_F(XmlFile, ADamagedDocumentIsNotReplacedByItsRemains) {
    for (const std::string text : {"<R>\n\t<A>1</A>\n", "<?xml version=\"1.0\"?>\n<R><A>1</A></R>",
                                   ";R>\n\t<A>1</A>\n\t<B>2</B>\n</R>\n",
                                   "<R>\n\t<A>1</A>\n</R>\n\t<B>2</B>\n</R>\n", "R>1"}) {
        safefile::replaceFile(path, text);
        XML xml(path);
        xml.Load();
        EXPECT_EQ(complaint([&] { xml.Store(); }), "damaged");
        EXPECT_EQ(safefile::readFile(path), text);
    }
}

TEST_F(XmlFile, ADocumentThatNoMemoryHoldsIsNeitherReadNorWritten) {
    const std::string many(1 << 20, 'x'), text = "<R><A>" + many + many + many + many + "</A></R>";
    safefile::replaceFile(path, text);
    XML xml(path);
    xml.Load();
    EXPECT_TRUE(xml.IsDamaged());
    EXPECT_TRUE(xml.root.children.empty());
    EXPECT_EQ(complaint([&] { xml.Store(); }), "damaged");

    safefile::replaceFile(path, "<R><A>1</A></R>");
    XML small(path);
    small.Load();
    ASSERT_TRUE(small.root.Load(text));
    EXPECT_EQ(complaint([&] { small.Store(); }), "too long");
    EXPECT_EQ(safefile::readFile(path), "<R><A>1</A></R>");
}

TEST_F(XmlFile, RootLeavesFilesAloneThatAUsersLinkNames) {
    if (geteuid() != 0) GTEST_SKIP() << "only root acts for others";
    constexpr uid_t nobody = 65534;
    const std::string home = path + "/home", secret = path + "/secret", link = home + "/cfg";
    fs::create_directories(home);
    safefile::replaceFile(secret, "<R><A>1</A></R>", 0600);
    fs::create_symlink(secret, link);
    ASSERT_EQ(chown(home.c_str(), nobody, nobody) | lchown(link.c_str(), nobody, nobody), 0);
    EXPECT_EQ(complaint([&] { XML(link).Load(); }), "file not found");

    fs::remove(link);
    safefile::replaceFile(link, "<R><A>1</A></R>", {}, safefile::Owner{nobody});
    XML xml(link);
    xml.Load();
    xml.Store(0600);
    EXPECT_EQ(safefile::treeOwner(link)->uid, nobody);
    struct stat status;
    ASSERT_EQ(stat(link.c_str(), &status), 0);
    EXPECT_EQ(status.st_uid, nobody);
    EXPECT_EQ(status.st_mode & 07777, 0600u);
}

}  // namespace
