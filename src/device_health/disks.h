/*
 * Holds what is known of each disk and the verdict on all of them together. Most readings are
 * optional, so that one the system didn't give stays apart from a real zero or false. The field
 * lists tie each member to its name in the record.
 */
#pragma once

#include "device_health/verdict.h"

namespace device_health {

struct DiskReading {
  std::string name;
  /// The kind of medium and of bus, in the system's words.
  std::optional<std::string> media;
  std::optional<std::string> bus;
  std::optional<uint64_t> size_bytes;
  std::optional<std::string> windows_health;
  // Not optional, unlike its neighbours: an empty list doesn't tell whether there was no state or
  // none was read.
  std::vector<std::string> operational;
  // Three answers: yes, no, and not known when empty. Empty must not be taken for no.
  std::optional<bool> predicts_failure;
  /// The share of the rated wear that is used.
  std::optional<uint32_t> wear_percent;
  std::optional<uint32_t> temperature_c;
  // 0 means that none were counted; empty means that the count isn't known.
  std::optional<uint64_t> read_errors_uncorrected;
  std::optional<uint64_t> write_errors_uncorrected;
  // Starts as not available, so a disk that nobody has judged doesn't pass for a healthy one.
  HealthStatus status = HealthStatus::NotAvailable;
  std::string note;

  static constexpr auto fields = record::fields(
      record::field("name", &DiskReading::name), record::field("media", &DiskReading::media),
      record::field("bus", &DiskReading::bus), record::field("size_bytes", &DiskReading::size_bytes),
      record::field("windows_health", &DiskReading::windows_health),
      record::field("operational", &DiskReading::operational),
      record::field("predicts_failure", &DiskReading::predicts_failure),
      record::field("wear_percent", &DiskReading::wear_percent),
      record::field("temperature_c", &DiskReading::temperature_c),
      record::field("read_errors_uncorrected", &DiskReading::read_errors_uncorrected),
      record::field("write_errors_uncorrected", &DiskReading::write_errors_uncorrected),
      record::field("status", &DiskReading::status), record::field("note", &DiskReading::note));
};

struct Disks {
  Verdict verdict;
  /// Whether failure prediction and wear were read, which only an administrator may.
  bool counters_read = false;
  std::vector<DiskReading> disks;

  // The verdict is flattened and has no name of its own here, unlike the other two members.
  static constexpr auto fields = record::fields(record::flattened(&Disks::verdict),
                                                record::field("counters_read", &Disks::counters_read),
                                                record::field("disks", &Disks::disks));
};

}  // namespace device_health
