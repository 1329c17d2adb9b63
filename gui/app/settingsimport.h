// Takes over a settings exchange file (gui/app/settingsexport.h), section by section, and asks the
// user on the way. One section that fails does not hold up the others.
#pragma once

#include <QCoreApplication>
#include <QStringList>
#include <functional>
#include <nlohmann/json.hpp>
#include <string>
#include <vector>

#include "gui/app/executor.h"
#include "gui/app/qmlexecutor.h"

class SettingsImport {
    Q_DECLARE_TR_FUNCTIONS(QmlExecutor)

public:
    SettingsImport(QmlExecutor& controller, Executor& hub, nlohmann::json document);

    /// Runs on a thread that may wait. False: the user has stopped it, or the program ends.
    bool run();

    // What has changed
    bool preferences = false, certificates = false, profiles = false;
    /// What has not been imported, in sentences for the user; empty: everything has.
    QStringList failures() const;

private:
    using json = nlohmann::json;

    // Questions. These do not return when the import is to stop.
    bool agrees(const QString& question);
    bool agrees(const QStringList& sentences);
    answer::KeyBinding askUserToBindCertificate(const QString& name);

    void askForRights();

    /// Answers false for what could not be taken over.
    using Take = std::function<bool(const json& value)>;
    void section(const char* key, const QString& title, const Take& take);
    void takeCertificates(const char* key, const Take& take);

    bool addCertificate(const std::string& certificate, const char* kind);
    bool addUserCertificate(const std::string& certificate);
    bool takePreferences(const json& values);
    bool takeGeneralSettings(const json& values);
    bool takeProxy(const json& values);
    bool takeTlsSettings(const json& values);
    bool takeProfiles(const json& values);
    void takeResources();

    QmlExecutor& controller_;
    Executor& hub_;
    const json document_;
    bool hasRights_ = false;

    QStringList missingCertificates_, missingProfiles_, missingSettings_;
};
