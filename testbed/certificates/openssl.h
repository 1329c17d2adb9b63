// Certificates and the openssl command for tests.
#pragma once

#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <stdexcept>
#include <string>
#include <vector>

namespace testbed {

/// A new folder that goes away with the object.
class TemporaryFolder {
public:
    TemporaryFolder() {
        std::string name = std::filesystem::temp_directory_path() / "kvr-XXXXXX";
        if (!mkdtemp(name.data())) throw std::runtime_error("no temporary folder");
        path_ = name;
    }
    TemporaryFolder(const TemporaryFolder&) = delete;
    TemporaryFolder& operator=(const TemporaryFolder&) = delete;
    ~TemporaryFolder() { std::filesystem::remove_all(path_); }
    const std::filesystem::path& path() const { return path_; }

private:
    std::filesystem::path path_;
};

/// Runs a shell command under the project's OpenSSL configuration. Answers what it printed, errors
/// included; throws that when the command fails.
inline std::string run(const std::string& command) {
    const std::string line =
        "exec 2>&1; export OPENSSL_CONF='" TESTBED "/certificates/openssl.cnf'; " + command;
    std::FILE* pipe = popen(line.c_str(), "r");
    if (!pipe) throw std::runtime_error("no shell");
    std::string output;
    for (int c; (c = std::getc(pipe)) != EOF;) output += static_cast<char>(c);
    if (pclose(pipe) != 0) throw std::runtime_error(command + ": " + output);
    return output;
}

/// The folder with one of the sets that the script `create` describes, made on first use.
inline std::filesystem::path certificates(const std::string& set) {
    static const TemporaryFolder folder;
    const auto path = folder.path() / set;
    if (!exists(path))
        run("'" TESTBED "/certificates/create' " + folder.path().string() + " " + set);
    return path;
}

inline std::vector<std::uint8_t> read(const std::filesystem::path& file) {
    std::ifstream in(file, std::ios::binary);
    if (!in) throw std::runtime_error("no file " + file.string());
    return {std::istreambuf_iterator<char>(in), {}};
}

}  // namespace testbed
