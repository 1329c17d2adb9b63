#include "k3proto/ppp/automaton.h"

#include <array>
#include <string_view>

#include "k3crypto/log.h"

namespace PPP {
namespace {

struct Row {
    const char* event;
    std::string_view cells;
};

// In the RFC's notation: actions, then the number of the next state. The columns are the states.
// clang-format off
constexpr Row rows[] = {
    {"UP",                   "2      irc,scr/6  -          -              -      -      -          -          -          -"},
    {"DOWN",                 "-      -          0          tls/1          0      1      1          1          1          tld/1"},
    {"OPEN",                 "tls/1  1          irc,scr/6  -              -      -      6          7          8          -"},
    {"REOPEN",               "-      -          -          3              5      5      -          -          -          9"},
    {"CLOSE",                "0      tlf/0      2          2              4      4      irc,str/4  irc,str/4  irc,str/4  tld,irc,str/4"},
    {"TIMEOUT+",             "-      -          -          -              str/4  str/5  scr/6      scr/6      scr/8      -"},
    {"TIMEOUT-",             "-      -          -          -              tlf/2  tlf/3  tlf/3      tlf/3      tlf/3      -"},
    {"RECV_CONF_REQ+",       "-      -          sta/2      irc,scr,sca/8  4      5      sca/8      sca,tlu/9  sca/8      tld,scr,sca/8"},
    {"RECV_CONF_REQ-",       "-      -          sta/2      irc,scr,scn/6  4      5      scn/6      scn/7      scn/6      tld,scr,scn/6"},
    {"RECV_CONF_ACK",        "0      1          sta/2      sta/3          4      5      irc/7      scr/6      irc,tlu/9  tld,scr/6"},
    {"RECV_CONF_NAK",        "0      1          sta/2      sta/3          4      5      irc,scr/6  scr/6      irc,scr/8  tld,scr/6"},
    {"RECV_TERM_REQ",        "-      -          sta/2      sta/3          sta/4  sta/5  sta/6      sta/6      sta/6      tld,zrc,sta/5"},
    {"RECV_TERM_ACK",        "-      -          2          3              tlf/2  tlf/3  6          6          8          tld,scr/6"},
    {"RECV_UNKOWN_CODE",     "-      -          scj/2      scj/3          scj/4  scj/5  scj/6      scj/7      scj/8      scj/9"},
    {"RECV_CODE_REJ_SOFT",   "-      -          2          3              4      5      6          7          8          9"},
    {"RECV_CODE_REJ_HARD",   "-      -          tlf/2      tlf/3          tlf/2  tlf/3  tlf/3      tlf/3      tlf/3      tld,irc,str/5"},
    {"RECV_ECHO_REQ_OR_REP", "-      -          2          3              4      5      6          7          8          ser/9"},
};
// clang-format on

struct Cell {
    std::array<Action, 3> actions{};
    State next{};
    bool legal = false;
};

/// Takes the part before the separator off the text.
constexpr std::string_view cut(std::string_view& text, char separator) {
    const auto end = std::min(text.find(separator), text.size());
    const auto part = text.substr(0, end);
    text.remove_prefix(std::min(end + 1, text.size()));
    return part;
}

constexpr Action actionOf(std::string_view name) {
    constexpr std::string_view names[] = {"",    "tlu", "tld", "tls", "tlf", "irc", "zrc",
                                          "scr", "sca", "scn", "str", "sta", "scj", "ser"};
    for (std::size_t i = 1; i < std::size(names); ++i)
        if (name == names[i]) return static_cast<Action>(i);
    throw "no action";
}

constexpr Cell cellOf(std::string_view text) {
    Cell cell;
    if (text == "-") return cell;
    cell.legal = true;
    if (text.find('/') != text.npos) {
        std::string_view actions = cut(text, '/');
        for (Action& action : cell.actions)
            if (!actions.empty()) action = actionOf(cut(actions, ','));
    }
    cell.next = static_cast<State>(text.at(0) - '0');
    return cell;
}

constexpr auto table = [] {
    std::array<std::array<Cell, 10>, std::size(rows)> cells;
    for (std::size_t event = 0; event < cells.size(); ++event) {
        std::string_view rest = rows[event].cells;
        for (Cell& cell : cells[event]) {
            cell = cellOf(cut(rest, ' '));
            rest.remove_prefix(std::min(rest.find_first_not_of(' '), rest.size()));
        }
    }
    return cells;
}();

}  // namespace

void Fsm::handle(Event event) {
    const auto row = static_cast<std::size_t>(event), column = static_cast<std::size_t>(state_);
    const Cell& cell = table[row][column];
    if (!cell.legal) {
        Log::err("%s: illegal event %s in state %zu", name_, rows[row].event, column);
        return;
    }
    state_ = cell.next;
    for (const Action action : cell.actions)
        if (action != Action::none) actions_.act(action);
}

}  // namespace PPP
