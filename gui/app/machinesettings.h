// Settings of the whole machine. Only the service writes their files; these have it do so, and
// answer 0 or the code of the failure.
#pragma once

struct GeneralSettingsData;
struct GlobalSettingsData;
struct ProxySettingsData;

int saveGeneralSettings(const GeneralSettingsData& settings);
int saveProxySettings(const ProxySettingsData& settings);
/// All but the number of attempts.
int saveTlsSettings(const GlobalSettingsData& settings);
