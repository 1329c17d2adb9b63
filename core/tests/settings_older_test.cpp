#include <gtest/gtest.h>

#include <nlohmann/json.hpp>

#include "common/tests/ownroot.h"
#include "core/settings/older.h"

namespace {

class OlderSettings : public OwnRoot {
protected:
    void SetUp() override {
        OwnRoot::SetUp();
        if (IsSkipped()) return;
        write("/etc/passwd", "ann:x:1001:1001::/home/ann:/bin/sh\n");
        std::filesystem::create_directories("/home/ann/.kvr");
        std::filesystem::create_directories("/etc/kvr");
    }

    static constexpr const char* conf = "/home/ann/.kvr/settings.conf";
    settings::GUI gui{"/home/ann"};
};

TEST_F(OlderSettings, ShareTheirFilesWithTheNewer) {
    GeneralSettingsData policy;
    policy.crl_update_period = 24;
    GeneralSettings newer;
    newer.setData(policy);
    settings::General older;
    EXPECT_FALSE(settings::load(older));
    ASSERT_TRUE(newer.saveConfig());
    EXPECT_TRUE(settings::load(older));
    EXPECT_EQ(older.toJson(), newer.toJson());

    gui.color_theme = 1;
    EXPECT_TRUE(settings::save(gui));
    EXPECT_EQ(read(conf),
              R"({"auto_connect":false,"auto_disconnect":false,"auto_start":true,)"
              R"("color_theme":1,"confirm_connection_reset":true,"minimize_on_start":true})");
    GuiSettings user("ann");
    EXPECT_TRUE(user.loadConfig());
    EXPECT_TRUE(user.getData().auto_start);
    ASSERT_TRUE(user.saveConfig());
    const std::string text = read(conf);
    gui = settings::GUI("/home/ann");
    EXPECT_TRUE(settings::load(gui));
    EXPECT_EQ(gui.color_theme, 1);
    EXPECT_EQ(read(conf), text);
}

TEST_F(OlderSettings, IniFilesBecomeJson) {
    write(conf,
          "; old\n[settings]\ncolorTheme = 1\nauto_start=false\nauto_connect=maybe\n"
          "minimize_on_start=0\n");
    ASSERT_EQ(chown(conf, 1001, 1001), 0);
    ASSERT_EQ(chmod(conf, 0600), 0);
    EXPECT_TRUE(settings::load(gui));
    EXPECT_EQ(read(conf),
              R"({"auto_connect":false,"auto_disconnect":false,"auto_start":false,)"
              R"("color_theme":1,"confirm_connection_reset":true,"minimize_on_start":false})");
    EXPECT_EQ(status(conf).st_uid, 1001u);
    EXPECT_EQ(status(conf).st_mode, S_IFREG | 0600u);

    for (const char* damaged :
         {"", "[other]\ncolorTheme=0\n", "{\"color_theme\":2", "[settings]\ncolorTheme\n"}) {
        write(conf, damaged);
        EXPECT_FALSE(settings::load(gui));
        EXPECT_EQ(read(conf), damaged);
        EXPECT_EQ(gui.color_theme, 1);
    }
}

}  // namespace
