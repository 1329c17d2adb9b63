// ./dev bench gost: the table itself. A part of a name as argument shows only the rows that contain
// it.
#include <cstdio>
#include <string_view>

#include "gostcrypt/crypto/processor.h"
#include "testbed/peers/peers.h"

namespace bench {
namespace {

std::vector<std::vector<Row> (*)()>& makers() {
    // Created at the first call, because the `Rows` objects of other files register themselves
    // during static initialization, in no fixed order between files.
    static std::vector<std::vector<Row> (*)()> list;
    return list;
}

std::string speed(double seconds, std::size_t size) {
    if (seconds == 0) return "-";
    char text[32];
    // With a size the result is a throughput, without one the time of a call: 8192 bytes in 10 us
    // give 819 MB/s, size 0 gives 10.0 us.
    if (size)
        std::snprintf(text, sizeof text, "%.0f MB/s", size / seconds / 1e6);
    else
        std::snprintf(text, sizeof text, "%.1f us", seconds * 1e6);
    return text;
}

std::string ratio(double ours, double peer) {
    if (peer == 0) return "";
    char text[32];
    // These are times, not speeds, so the peer goes on top: 2 us here against 5 us there print x
    // 2.50.
    std::snprintf(text, sizeof text, "x %.2f", peer / ours);
    return text;
}

/// As laptops do it.
double withoutAvx512(const Row& row) {
    // The switch holds for the whole process and must be back on before the next row. Peers are
    // left out, so that only this library runs a second time.
    twc::processor::mayUseAvx512 = false;
    const double seconds = measure({row.name, row.size, row.ours, {}, {}})[0];
    twc::processor::mayUseAvx512 = true;
    return seconds;
}

void print(const Row& row) {
    const auto [ours, engine, gcrypt] = measure(row);
    std::printf("| %-34s | %6s | %11s | %11s | %11s | %7s | %11s | %7s |\n", row.name.c_str(),
                row.size ? std::to_string(row.size).c_str() : "", speed(ours, row.size).c_str(),
                speed(withoutAvx512(row), row.size).c_str(), speed(engine, row.size).c_str(),
                ratio(ours, engine).c_str(), speed(gcrypt, row.size).c_str(),
                ratio(ours, gcrypt).c_str());
    std::fflush(stdout);
}

}  // namespace

Rows::Rows(std::vector<Row> (*make)()) {
    // Keeps just the function; the rows, with their keys and contexts, are made in main() after
    // bench::start().
    makers().push_back(make);
}

}  // namespace bench

int main(int argc, char** argv) {
    const std::string_view wanted = argc > 1 ? argv[1] : "";
    bench::start();
    std::printf("Ratios say how many times faster this library is.\n\n");
    std::printf("| %-34s | %6s | %11s | %11s | %11s | %7s | %11s | %7s |\n", "operation", "bytes",
                "twcrypt", "no AVX-512", "GOST engine", "ratio", "libgcrypt", "ratio");
    std::printf("|---|---|---|---|---|---|---|---|\n");
    // The filter works on finished rows, so each maker runs in full even when none of its rows is
    // wanted.
    for (const auto& make : bench::makers())
        for (const auto& row : make())
            if (row.name.find(wanted) != row.name.npos) bench::print(row);
}
