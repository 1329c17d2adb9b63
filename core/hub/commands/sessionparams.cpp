/*
 * Writes one number of a command into the session parameters and answers the bit of its field, so
 * that callers can mark it as present or ignore the answer.
 */
#include "core/hub/commands/sessionparams.h"

namespace UserInterface {

// The ports are 16 bits wide and so don't fit the table below, whose member pointers are all to
// 32-bit fields. The cast keeps the low 16 bits.
std::uint32_t setNumber(_session_params& params, const DigitalParameter& number) {
    switch (number.id) {
        case Param::ServerPort:
            params.serverPort = static_cast<std::uint16_t>(number.value);
            return _Account::ServerPort;
        case Param::LocalPort:
            params.localPort = static_cast<std::uint16_t>(number.value);
            return _Account::LocalPort;
    }
    // A new 32-bit parameter needs just a row here: its id, the member to write and the bit to
    // answer.
    static constexpr struct {
        ParameterType id;
        std::uint32_t _session_params::*value;
        _Account::Field field;
    } rows[] = {
        {Param::Mtu, &_session_params::mtu, _Account::Mtu},
        {Param::LogTraffic, &_session_params::logTraffic, _Account::LogTraffic},
        {Param::ReconnectOnLoss, &_session_params::reconnectOnLoss, _Account::ReconnectOnLoss},
        {Param::ConnectTryInterval, &_session_params::connectTryInterval,
         _Account::ConnectTryInterval},
        {Param::ConnectTryCount, &_session_params::connectTryCount, _Account::ConnectTryCount},
        {Param::DisconnectOnTimeout, &_session_params::disconnectOnTimeout,
         _Account::DisconnectOnTimeout},
        {Param::DisableUnprotected, &_session_params::disableUnprotected,
         _Account::DisableUnprotected},
    };
    for (const auto& [id, value, field] : rows) {
        if (id != number.id) continue;
        params.*value = static_cast<std::uint32_t>(number.value);
        return field;
    }
    // Nothing was written. Or-ed into a mask, 0 changes nothing.
    return 0;
}

}  // namespace UserInterface
