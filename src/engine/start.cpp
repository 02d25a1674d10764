/*
 * Puts the file hash cache and the two scan engines into the app for others to find; the cache
 * step needs the database placed before it, since it dereferences what it finds.
 */
#include "engine/start.h"

#include "db/database.h"
#include "engine/ai.h"
#include "engine/cache.h"
#include "engine/yara.h"
#include "platform/folders.h"

namespace engine {

Result<> open_file_hash_cache(shell::App& app) {
  const auto store = app.find<db::Database>();
  auto cache = FileHashCache::open(*store);
  keep_pruned(app.tasks(), cache, store);
  app.place(std::move(cache));
  return {};
}

Result<> build_scan_engine(shell::App& app) {
  const auto folder = TRY(platform::data_folder(app.context().identifier));
  app.place(std::make_shared<YaraEngine>(folder / "yara_rules"));
  app.place(std::make_shared<AiEngine>(folder / "models"));
  return {};
}

}  // namespace engine
