#pragma once

#include <chrono>
#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "base/json.h"
#include "base/record.h"

namespace updates {

/// A newer version, as the feed offers it.
struct Release {
  std::string version;
  std::optional<std::string> notes;
  /// When it was published; a text, or anything else that the feed wrote there.
  Json pub_date;
  /// Where the program file is.
  std::string url;
  std::string signature;

  static constexpr auto fields =
      record::fields(record::field("version", &Release::version), record::field("notes", &Release::notes),
                     record::or_default("pub_date", &Release::pub_date), record::field("url", &Release::url),
                     record::field("signature", &Release::signature));
};

/// A whole program file that the maker signed. It is large and may wait for days, so there is one copy.
using Program = std::shared_ptr<const std::string>;

/// Where newer versions come from, and how one takes this one's place. Every call waits, so never on the main
/// thread. Several threads may ask at once.
class Updater {
 public:
  using Percent = std::function<void(int)>;

  virtual ~Updater() = default;

  /// The version that the feed offers, when it is newer than the running one. An Io error when the feed was
  /// not reached within the limit, which passes by itself; any other failure does not.
  virtual Result<std::optional<Release>> ask(const std::optional<std::string>& install_id,
                                             std::chrono::seconds limit) const = 0;
  /// Whether install() may do its work. Fails with a sentence for the person, which says who can.
  virtual Result<> can_install() const = 0;
  /// Fetches the release and checks its signature. `percent` hears each new whole percent, where the size is
  /// known.
  virtual Result<Program> download(const Release& release, const Percent& percent) const = 0;
  /// Checks the signature once more and puts the program in this one's place. It runs from the next start on.
  /// After a failure everything is as it was.
  virtual Result<> install(const Release& release, const std::string& program) const = 0;
};

}  // namespace updates
