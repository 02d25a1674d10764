/*
 * Gives quarantine tests a private folder with a person's files on one side and a store, a vault
 * and the program's state on the other. A test makes a file with find, may record it with report
 * as a scan would, and then acts on it through decide or the quarantine functions. It reads the
 * outcome back from the disk and the log. Between refuse and accept the store turns chosen changes
 * down, which shows what happens when a write fails halfway.
 */
#pragma once

#include <chrono>
#include <filesystem>
#include <gtest/gtest.h>
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/files.h"
#include "base/hasher.h"
#include "db/exclusions.h"
#include "db/sqlite.h"
#include "db/threat_log.h"
#include "engine/scan_file.h"
#include "private_folder.h"
#include "quarantine/quarantine.h"

inline std::string failure(const auto& result) {
  return result.ok() ? "it succeeded" : result.error().message;
}

/// Somebody's files, and a quarantine with its store.
class Quarantine : public testing::Test {
 protected:
  types::Detection find(const std::filesystem::path& name, std::string_view content, bool malicious = false) {
    const std::filesystem::path file = people_ / name;
    std::filesystem::create_directories(file.parent_path());
    files::replace(file, content).value();
    const auto verdict = malicious ? types::Verdict::Malicious : types::Verdict::Suspicious;
    return {engine::new_threat(file, "Test", "high", "Malware", verdict), hasher::sha256_bytes(content),
            file};
  }
  /// As a scan leaves it to the person.
  std::string report(const types::Detection& found) {
    store_->insert_threat(found.threat, "scan:quick", "reported").value();
    // The threat goes into the state as well as the store, because quarantine_reported is given
    // both and finds the detection by its id.
    const auto scan = state_.scan.lock_anyway();
    scan->scan_type = "quick";
    scan->threats.push_back(found.threat);
    scan->reviewable_ids.emplace(found.threat.id, found);
    return found.threat.id;
  }
  /// How a decision on a reported threat fails.
  std::string decide(const std::string& id) {
    return failure(quarantine::quarantine_reported(id, state_, *store_, vault_));
  }
  std::string action(const std::string& id) {
    // Looks through at most 100 log rows, so "none" means that the id is not among those.
    for (const auto& row : store_->threat_log_rows(db::ThreatFilter::Everything, 100).value()) {
      if (row.id == id) return row.action;
    }
    return "none";
  }
  /// The store refuses such changes, as on a full disk, until accept().
  void refuse(const std::string& change) {
    refused_.push_back("full" + std::to_string(refused_.size()));
    // The change is SQL that names an operation and its table, such as "INSERT ON" and a table.
    // The trigger lives in the database file, so it also binds the connection that store_ already
    // has open; ABORT undoes the statement and reports the text.
    run("CREATE TRIGGER " + refused_.back() + " BEFORE " + change +
        " BEGIN SELECT RAISE(ABORT, 'database or disk is full'); END");
  }
  void accept() {
    // The list is emptied as it is read, so a second call does nothing and the names full0, full1
    // and so on can be used again.
    for (const std::string& trigger : std::exchange(refused_, {})) run("DROP TRIGGER " + trigger);
  }
  void run(const std::string& statements) {
    db::Sqlite::open(data_ / "quelvane.db", std::chrono::seconds(1))->run(statements.c_str()).value();
  }
  std::string read(const std::filesystem::path& path) {
    return files::read(path, 1 << 20).value_or("unreadable");
  }
  std::size_t listed() { return store_->get_quarantine_items().value().size(); }

  // The order matters: the paths come from the folder, and store and vault from the paths.
  // Destruction runs the other way, so both are closed before the folder goes.
  PrivateFolder folder_;
  const std::filesystem::path people_ = folder_.path() / "people";
  const std::filesystem::path data_ = folder_.path() / "data";
  state::AppState state_;
  std::shared_ptr<db::Database> store_ = db::Database::open(data_).value();
  quarantine::QuarantineVault vault_{data_};
  std::vector<std::string> refused_;
};
