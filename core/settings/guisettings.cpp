/*
 * Keeps a user's preferences for the graphical client as JSON in that user's own tree. Personals
 * derives the path from user_, so the name given to the constructor decides which file is loaded
 * and saved. One table of fields serves both directions.
 */
#include "core/settings/guisettings.h"

#include "core/settings/fields.h"
#include "core/users/personals.h"

using Data = GuiSettingsData;

std::span<const settings::Field<Data>> Data::fields() {
    // The records in older.cpp share this table but pass Original, which leaves out the entries
    // marked Newer.
    static constexpr settings::Field<Data> fields[] = {
        {"color_theme", &Data::color_theme},
        {"auto_connect", &Data::auto_connect},
        {"auto_disconnect", &Data::auto_disconnect},
        {"minimize_on_start", &Data::minimize_on_start},
        {"auto_start", &Data::auto_start},
        {"confirm_connection_reset", &Data::confirm_connection_reset},
        {"use_magma", &Data::use_magma, settings::Newer},
        {"use_grasshopper", &Data::use_grasshopper, settings::Newer},
    };
    return fields;
}

std::string GuiSettings::getPath() const {
    return Personals(user_, "").GuiSettingsPath();
}

nlohmann::json GuiSettings::toJson() const {
    return settings::writeFields(data_);
}

bool GuiSettings::fromJson(const nlohmann::json& value) {
    settings::readFields(value, data_);
    return true;
}
