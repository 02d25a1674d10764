/*
 * Registers the commands through which pages see the state of the scan engine and act on its cache
 * and rules. Where ServiceLink says that the work is delegated, the helpers for cache and rules
 * send a request over the link and leave this process's own objects alone. The classifier's status
 * and the digest look-up do not consult the link.
 */
#include "engine/commands.h"

#include "base/logging.h"
#include "db/database.h"
#include "engine/ai.h"
#include "engine/cache.h"
#include "engine/cloud_lookup.h"
#include "engine/yara.h"
#include "protection_service/link.h"

namespace engine {

namespace {

using protection_service::ServiceLink;

struct AiEngineStatus {
  bool loaded = false;
  std::string model_version;

  static constexpr auto fields =
      record::fields(record::field("loaded", &AiEngineStatus::loaded),
                     record::field("model_version", &AiEngineStatus::model_version));
};

Result<> clear_file_cache(FileHashCache& cache, db::Database& store, ServiceLink& link) {
  // The link's result is passed on as it is, so a failure there reaches the page; the log line
  // below tells of a local clearing.
  if (link.delegated()) return link.call({"clear_cache"});
  cache.clear(store);
  logging::info("File hash cache cleared");
  return {};
}

Result<uint64_t> get_cache_stats(FileHashCache& cache, ServiceLink& link) {
  if (link.delegated()) return link.call<uint64_t>({"cache_size"});
  return cache.size();
}

Result<uint64_t> get_yara_rule_count(YaraEngine& rules, ServiceLink& link) {
  if (link.delegated()) return link.call<uint64_t>({"rule_count"});
  return rules.rule_count();
}

Result<uint64_t> reload_yara_rules(YaraEngine& rules, ServiceLink& link) {
  if (link.delegated()) return link.call<uint64_t>({"reload_rules"});
  rules.reload_rules();
  // Counted after the reload, so that the page learns the size of the new set.
  return rules.rule_count();
}

}  // namespace

void add_engine_commands(shell::Commands& commands) {
  commands.add("get_ai_engine_status", [](Shared<AiEngine> classifier) {
    return AiEngineStatus{classifier->has_model(), classifier->model_version()};
  });
  commands.add("clear_file_cache",
               [](Shared<FileHashCache> cache, Shared<db::Database> store, Shared<ServiceLink> link) {
                 return clear_file_cache(*cache, *store, *link);
               });
  commands.add("get_cache_stats", [](Shared<FileHashCache> cache, Shared<ServiceLink> link) {
    return get_cache_stats(*cache, *link);
  });
  commands.add("get_yara_rule_count", [](Shared<YaraEngine> rules, Shared<ServiceLink> link) {
    return get_yara_rule_count(*rules, *link);
  });
  commands.add("reload_yara_rules", [](Shared<YaraEngine> rules, Shared<ServiceLink> link) {
    return reload_yara_rules(*rules, *link);
  });
  commands.add("api_lookup_hashes",
               [](Shared<api::ApiClient> client, Arg<"hashes", std::vector<std::string>> hashes) {
                 // All digests go out in one request, without the batches of lookup_blocking(),
                 // and with the default stop token, so the page can't cancel it.
                 return lookup_hashes(*client, hashes);
               });
}

}  // namespace engine
