#pragma once

#include <gtest/gtest.h>

#include "db/database.h"
#include "private_folder.h"

/// Tests with a store of their own, which they may also reach beside it, through SQLite.
class PrivateStore : public testing::Test {
 protected:
  std::shared_ptr<db::Database> open() { return db::Database::open(folder_.path()).value(); }
  db::Sqlite file() {
    return db::Sqlite::open(folder_.path() / "quelvane.db", std::chrono::seconds(1)).value();
  }

  PrivateFolder folder_;
};
