// TLS gateways and the resources behind them, with the service that keeps the gateways.
#include <gmock/gmock.h>

#include <QAbstractItemModelTester>
#include <QSignalSpy>

#include "core/settings/publicsettings.h"
#include "gui/app/executor.h"
#include "gui/app/systemtray.h"
#include "gui/models/tlsresourcesmodel.h"
#include "gui/tests/client.h"
#include "testbed/service/service.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using Model = TlsResourcesModel;

class ResourcesTest : public ClientTest {
protected:
    void start() override {
        service_.emplace();
        Executor::instance();
        setServers({});
    }
    void TearDown() override {
        model_.reset();
        Executor::deleteInstance();
        SystemTray::deleteInstance();
        service_.reset();
    }

    static void setServers(const std::list<TlsServer>& servers) {
        PublicSettings file;
        file.setData({servers});
        ASSERT_TRUE(file.saveConfig());
    }
    static UserSettingsData stored() {
        UserSettings file("ivan");
        EXPECT_TRUE(file.loadConfig());
        return file.getData();
    }
    static void store(const UserSettingsData& data) {
        UserSettings file("ivan");
        file.setData(data);
        ASSERT_TRUE(file.saveConfig());
    }
    static Resource resource(std::uint64_t id, const char* name, std::uint64_t server, int type) {
        Resource one;
        one.id = id;
        one.type = type;
        one.name = name;
        one.host = std::string(name) + ".ru";
        one.remotePort = 443;
        one.tlsServerId = server;
        return one;
    }
    void open() {
        tester_.reset();
        model_ = std::make_unique<Model>();
        tester_ = std::make_unique<QAbstractItemModelTester>(model_.get());
        QSignalSpy filled(model_.get(), &Model::modelDataRefreshed);
        ASSERT_TRUE(await([&] { return filled.count() > 0; }));
    }

    /// All that is shown: "name[child child]" of servers, "name" of resources.
    std::string rows(const QModelIndex& parent = {}) const {
        std::string text;
        for (int row = 0; row < model_->rowCount(parent); ++row) {
            const QModelIndex index = model_->index(row, 0, parent);
            if (row) text += " ";
            text += index.data(Model::NameRole).toString().toStdString();
            if (index.data(Model::TypeRole) == Model::Server) text += "[" + rows(index) + "]";
        }
        return text;
    }
    QModelIndex find(const char* name) const {
        const auto found = model_->match(model_->index(0, 0), Model::NameRole, name, 1,
                                         Qt::MatchExactly | Qt::MatchRecursive | Qt::MatchWrap);
        return found.value(0);
    }
    std::string cell(const char* name, int role) const {
        return find(name).data(role).toString().toStdString();
    }

    std::optional<service::Service> service_;
    std::unique_ptr<Model> model_;
    std::unique_ptr<QAbstractItemModelTester> tester_;
};

TEST_F(ResourcesTest, AreATreeAndAList) {
    service_.reset();  // its answers would mix with those of the test
    setServers({{7, "office", "gw.ru"}, {0, "nobody", "x"}, {8, "", "gw2.ru"}});
    store({{resource(1, "mail", 7, 1), resource(2, "own", 0, 5), resource(3, "lost", 9, 1)},
           {resource(1, "ssh", 8, 2)}});
    open();
    EXPECT_EQ(rows(), "office[mail] [ssh] Manually added[own]");
    EXPECT_EQ(cell("own", Model::TypeRole), "2");
    model_->switchToList();
    EXPECT_EQ(rows(), "mail own ssh");
    EXPECT_EQ(cell("mail", Model::ServerDescriptionRole), "office (gw.ru)");
    EXPECT_EQ(cell("ssh", Model::ServerDescriptionRole), "gw2.ru");
    EXPECT_EQ(model_->getItem(find("mail")).keys().size(), 9);
    EXPECT_THAT(model_->getItem({}), IsEmpty());
    EXPECT_TRUE(model_->checkIfServerIsAlreadyAdded("GW.ru"));
    EXPECT_TRUE(model_->checkIfResourceIsAlreadyAdded("MAIL.ru", 65536 + 443));
    EXPECT_FALSE(model_->checkIfResourceIsAlreadyAdded("mail.ru", 80));

    // What the service says of each, as texts of the core.
    EXPECT_EQ(cell("mail", Model::StatusRole), "good");
    emit Executor::instance()->resourcesListReceived(
        R"({"resources": [{"host": "mail.ru", "port": "443", "status": "bad"}, {"host": "own.ru"},
                          {"host": "mail.ru", "port": 443.0, "status": "Revoked"}],
            "tunnels": [{"host": "own.ru", "port": 443, "status": ""}]})");
    EXPECT_EQ(cell("mail", Model::StatusRole), "Revoked");
    EXPECT_EQ(cell("own", Model::StatusRole), "Unknown resource");
    emit Executor::instance()->resourcesListReceived("{");
    EXPECT_EQ(cell("mail", Model::StatusRole), "Revoked");
}

TEST_F(ResourcesTest, AreChangedInTheFile) {
    // Files from elsewhere use an id twice.
    Resource nameless = resource(UINT64_MAX, "nameless", 0, 1);
    store({{resource(3, "mail", 0, 1), nameless}, {resource(3, "ssh", 0, 2)}});
    open();
    QSignalSpy favorites(model_.get(), &Model::favoritesUpdated);
    model_->removeItem(find("ssh"));
    EXPECT_EQ(rows(), "Manually added[mail nameless]");
    EXPECT_THAT(stored().tunnels, IsEmpty());

    model_->addResource(
        {{"name", "новый"}, {"host", "a.ru"}, {"remotePort", "70000"}, {"type", 2}});
    ASSERT_EQ(stored().tunnels.size(), 1u);
    const Resource added = stored().tunnels.front();
    EXPECT_EQ(added.id, 4u);
    EXPECT_EQ(added.name, "новый");
    EXPECT_EQ(added.hostForHandshake, "a.ru");
    EXPECT_EQ(added.remotePort, 4464);
    EXPECT_EQ(rows(), "Manually added[mail nameless новый]");
    EXPECT_EQ(favorites.count(), 0);

    model_->toggleIsFavoriteFlag(find("mail"));
    EXPECT_TRUE(stored().resources.front().isFavorite);
    model_->setResourceParams(find("mail"), {{"type", 2}, {"name", "not a tunnel"}});
    model_->setResourceParams(find("mail"), {{"type", 1}, {"name", "post"}, {"isFavorite", true}});
    EXPECT_EQ(stored().resources.front().name, "post");
    EXPECT_EQ(favorites.count(), 1);
    model_->switchToList();
    EXPECT_EQ(rows(), "post nameless новый");

    // A file that cannot be read is not replaced by an empty one.
    const std::string path = UserSettings("ivan").getPath();
    std::ofstream(path) << "damaged";
    model_->addResource({{"name", "x"}, {"type", 1}});
    model_->removeItem(find("post"));
    model_->toggleIsFavoriteFlag(find("post"));
    EXPECT_EQ(read(path), "damaged");
    EXPECT_EQ(rows(), "post nameless новый");
}

TEST_F(ResourcesTest, WithoutIdsAreToldApart) {
    store({{resource(UINT64_MAX, "first", 0, 1), resource(UINT64_MAX, "second", 0, 1),
            resource(UINT64_MAX, "third", 0, 1)},
           {}});
    open();
    model_->setResourceParams(find("second"), {{"type", 1}, {"name", "changed"}});
    EXPECT_EQ(rows(), "Manually added[first changed third]");
    model_->toggleIsFavoriteFlag(find("changed"));
    model_->removeItem(find("third"));
    std::vector<std::pair<std::string, bool>> left;
    for (const Resource& one : stored().resources) left.emplace_back(one.name, one.isFavorite);
    EXPECT_THAT(left, ElementsAre(std::pair("first", false), std::pair("changed", true)));
}

TEST_F(ResourcesTest, GatewaysAreTheServices) {
    store({{resource(1, "own", 0, 1)}, {}});
    open();
    const auto shows = [&](const char* expected) {
        return await([&] { return rows() == expected; }) ? "" : rows();
    };
    model_->addServer({{"name", "office"}, {"host", "gw.ru"}});
    EXPECT_EQ(shows("office[] Manually added[own]"), "");
    model_->setServerParams(find("office"), {{"name", "branch"}, {"host", "gw.ru"}});
    EXPECT_EQ(shows("branch[] Manually added[own]"), "");

    const std::uint64_t id = find("branch").data(Model::IdRole).toULongLong();
    store({{resource(1, "own", 0, 1), resource(2, "a", id, 1), resource(3, "b", id, 1)}, {}});
    model_->refresh();
    EXPECT_EQ(shows("branch[a b] Manually added[own]"), "");
    emit Executor::instance()->tlsServerDeleted(id);
    EXPECT_EQ(rows(), "Manually added[own]");
    model_->switchToList();
    EXPECT_EQ(rows(), "own");
    model_->switchToTree();
    model_->refresh();
    model_->removeItem(find("branch"));
    EXPECT_EQ(shows("Manually added[own]"), "");
}

}  // namespace
