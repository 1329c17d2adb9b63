// The settings exchange file: one JSON document that carries what a user has set up to another
// machine.
//
// The settings files are its sections as they stand (core/settings/), certificates are texts in
// Base64, and profiles are what collectSettings() makes of them. Private keys, and the logins,
// passwords and PINs of profiles, stay at home. Those of proxies do not: the file is a secret.
#pragma once

#include <nlohmann/json.hpp>
#include <optional>
#include <string>

#include "gui/app/qmlexecutor.h"

/// Throws when the profiles cannot be read.
nlohmann::json collectSettings(const std::string& user, QmlExecutor::ExportType type);

/// What a file holds; nothing for any other JSON.
std::optional<QmlExecutor::ExportType> exportTypeOf(const nlohmann::json& document);
