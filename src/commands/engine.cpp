/*
 * Answers questions about the scan engine and empties its cache of file hashes. When the link says
 * that work is delegated, the cache commands go to the protection service; otherwise they use the
 * cache of this process. Both must choose the same way, so that the size shown belongs to the
 * cache that gets cleared.
 */
#include "commands/engine.h"

#include "base/logging.h"
#include "db/database.h"
#include "engine/ai.h"
#include "engine/cache.h"
#include "protection_service/link.h"

namespace commands {

namespace {

struct AiEngineStatus {
  bool loaded = false;
  std::string model_version;

  static constexpr auto fields =
      record::fields(record::field("loaded", &AiEngineStatus::loaded),
                     record::field("model_version", &AiEngineStatus::model_version));
};

Result<> clear_file_cache(engine::FileHashCache& cache, db::Database& store,
                          protection_service::ServiceLink& link) {
  // Returns here, so the cache and database of this process stay untouched when the service does
  // the work.
  if (link.delegated()) return link.call({"clear_cache"});
  cache.clear(store);
  logging::info("File hash cache cleared");
  return {};
}

Result<uint64_t> get_cache_stats(engine::FileHashCache& cache, protection_service::ServiceLink& link) {
  if (link.delegated()) return link.call<uint64_t>({"cache_size"});
  return cache.size();
}

}  // namespace

void add_engine_commands(shell::Commands& commands) {
  // Unlike the cache commands, this one does not ask the link: it describes the classifier in this
  // process.
  commands.add("get_ai_engine_status", [](Service<engine::AiEngine> classifier) {
    return AiEngineStatus{classifier->has_model(), classifier->model_version()};
  });
  commands.add("clear_file_cache", [](Service<engine::FileHashCache> cache, Service<db::Database> store,
                                      Service<protection_service::ServiceLink> link) {
    return clear_file_cache(*cache, *store, *link);
  });
  commands.add("get_cache_stats",
               [](Service<engine::FileHashCache> cache, Service<protection_service::ServiceLink> link) {
                 return get_cache_stats(*cache, *link);
               });
}

}  // namespace commands
