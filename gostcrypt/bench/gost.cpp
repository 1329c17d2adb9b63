// ./dev bench gost: the table itself. A part of a name as argument shows only the rows that contain
// it.
#include <gcrypt.h>
#include <sched.h>

#include <algorithm>
#include <array>
#include <chrono>
#include <cstdio>
#include <string_view>

#include "gostcrypt/bench/peers.h"

namespace bench {
namespace {

using Seconds = std::chrono::duration<double>;

std::vector<std::vector<Row> (*)()>& makers() {
    static std::vector<std::vector<Row> (*)()> list;
    return list;
}

double run(const std::function<void()>& call, int times) {
    const auto start = std::chrono::steady_clock::now();
    for (int i = 0; i < times; ++i) call();
    return Seconds(std::chrono::steady_clock::now() - start).count() / times;
}

/// Median seconds of each call. They take turns, so that all of them meet the same disturbances.
std::array<double, 3> measure(const Row& row) {
    constexpr int rounds = 21;
    constexpr double slice = 0.002;
    const std::function<void()>* calls[] = {&row.ours, &row.engine, &row.gcrypt};
    std::array<double, 3> medians{};
    std::array<std::vector<double>, 3> times;
    std::array<int, 3> repeats{};
    for (int i = 0; i < 3; ++i)
        if (*calls[i]) repeats[i] = static_cast<int>(slice / std::max(run(*calls[i], 3), 1e-8)) + 1;
    for (int round = 0; round < rounds; ++round)
        for (int i = 0; i < 3; ++i)
            if (*calls[i]) times[i].push_back(run(*calls[i], repeats[i]));
    for (int i = 0; i < 3; ++i) {
        if (times[i].empty()) continue;
        std::ranges::nth_element(times[i], times[i].begin() + rounds / 2);
        medians[i] = times[i][rounds / 2];
    }
    return medians;
}

std::string speed(double seconds, std::size_t size) {
    if (seconds == 0) return "-";
    char text[32];
    if (size)
        std::snprintf(text, sizeof text, "%.0f MB/s", size / seconds / 1e6);
    else
        std::snprintf(text, sizeof text, "%.1f us", seconds * 1e6);
    return text;
}

std::string ratio(double ours, double peer) {
    if (peer == 0) return "";
    char text[32];
    std::snprintf(text, sizeof text, "x %.2f", peer / ours);
    return text;
}

void print(const Row& row) {
    const auto [ours, engine, gcrypt] = measure(row);
    std::printf("| %-34s | %5s | %11s | %11s | %7s | %11s | %7s |\n", row.name.c_str(),
                row.size ? std::to_string(row.size).c_str() : "", speed(ours, row.size).c_str(),
                speed(engine, row.size).c_str(), ratio(ours, engine).c_str(),
                speed(gcrypt, row.size).c_str(), ratio(ours, gcrypt).c_str());
    std::fflush(stdout);
}

void pinToThisCore() {
    cpu_set_t core;
    CPU_ZERO(&core);
    CPU_SET(sched_getcpu(), &core);
    sched_setaffinity(0, sizeof core, &core);
}

}  // namespace

Rows::Rows(std::vector<Row> (*make)()) {
    makers().push_back(make);
}

ENGINE* gostEngine() {
    static ENGINE* const engine = [] {
        ENGINE_load_builtin_engines();
        ENGINE* found = ENGINE_by_id("gost");
        must(found && ENGINE_init(found) && ENGINE_set_default(found, ENGINE_METHOD_ALL));
        return found;
    }();
    return engine;
}

}  // namespace bench

int main(int argc, char** argv) {
    const std::string_view wanted = argc > 1 ? argv[1] : "";
    bench::pinToThisCore();
    gcry_check_version(nullptr);
    gcry_control(GCRYCTL_INITIALIZATION_FINISHED, 0);
    std::printf("Ratios say how many times faster this library is.\n\n");
    std::printf("| %-34s | %5s | %11s | %11s | %7s | %11s | %7s |\n", "operation", "bytes",
                "twcrypt", "GOST engine", "ratio", "libgcrypt", "ratio");
    std::printf("|---|---|---|---|---|---|---|\n");
    for (const auto& make : bench::makers())
        for (const auto& row : make())
            if (row.name.find(wanted) != row.name.npos) bench::print(row);
}
