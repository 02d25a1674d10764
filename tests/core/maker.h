/*
 * Runs the minisign tool to make a key pair in a folder and to sign with it. The constructor makes
 * the keys that the other methods read, and keys and signatures are returned as Base64 of the
 * whole file.
 */
#pragma once

#include <fstream>
#include <stdexcept>

#include "base/base64.h"
#include "base/files.h"
#include "platform/hidden.h"

/// Signs programs with a key of its own, as the maker of a release does.
class Maker {
 public:
  explicit Maker(std::filesystem::path folder) : folder_(std::move(folder)) {
    std::filesystem::create_directories(folder_);
    // -W leaves the secret key without a password, so that signing does not stop to ask for one.
    run({"-G", "-W", "-p", folder_ / "public", "-s", folder_ / "secret"});
  }

  std::string public_key() const { return base64::encode(files::read(folder_ / "public", 4096).value()); }
  // Reuses the same two file names in the folder, so calls on one Maker must not overlap.
  std::string sign(const std::string& program, const std::string& comment) const {
    std::ofstream(folder_ / "program") << program;
    run({"-S", "-s", folder_ / "secret", "-m", folder_ / "program", "-x", folder_ / "signature", "-t",
         comment});
    return base64::encode(files::read(folder_ / "signature", 4096).value());
  }

 private:
  static void run(const std::vector<std::string>& arguments) {
    const auto ended = hidden::output_within({"minisign", arguments}, std::chrono::seconds(10));
    if (!ended || ended->exit_status != 0) throw std::runtime_error("minisign does not work here");
  }

  std::filesystem::path folder_;
};
