/*
 * Puts texts into a settings store, reads them back as a software check and writes the result as
 * JSON, where a text that can't be read counts as none. The same key is overwritten for each text,
 * so every answer belongs to the text stored just before. The advisory's reason is tested on its
 * own, without a store.
 */
#include "software/software_check.h"

#include <gtest/gtest.h>

#include "private_store.h"

namespace {

using SoftwareCheckTest = PrivateStore;

TEST_F(SoftwareCheckTest, IsReadWithItsDefaultsAndWrittenInOneForm) {
  const auto store = open();
  const auto read = [&](const std::string& stored) {
    store->set_setting("software_check", stored).value();
    const auto check = software::read(*store, "software_check");
    return check ? record::write(*check) : "none";
  };
  const std::string app = R"({"id":"A","name":"a","publisher":null,"installed":"1","available":null,)"
                          R"("status":"up_to_date","for_this_user":false,"keys":["k"]})";
  EXPECT_EQ(software::read(*store, "software_check"), std::nullopt);
  // The stored text has neither winget nor unavailable. Both may be left out on reading, and both
  // are written as null.
  EXPECT_EQ(read(R"({"checked_at":"t","apps":[)" + app + R"(],"store_apps":2})"),
            R"({"checked_at":"t","winget":null,"apps":[)" + app + R"(],"store_apps":2,"unavailable":null})");
  const std::string failed =
      R"({"checked_at":"t","winget":null,"apps":[],"store_apps":0,"unavailable":{"kind":"failed","message":"why"}})";
  EXPECT_EQ(read(failed), failed);
  // Each text lacks something that is required, such as store_apps in the third. One incomplete
  // app spoils the whole check and isn't just dropped from the list.
  for (const char* wrong : {"", "no check", R"({"checked_at":"t","apps":[]})",
                            R"({"checked_at":"t","apps":[],"store_apps":0,"unavailable":{"kind":"failed"}})",
                            R"({"checked_at":"t","apps":[{"id":"A"}],"store_apps":0})"})
    EXPECT_EQ(read(wrong), "none") << wrong;
}

TEST(AppAdvisory, GivesItsReasonInOneLine) {
  const auto reason = [](std::vector<std::string> cves, bool exploited) {
    return software::AppAdvisory{.title = "A title", .cves = std::move(cves), .exploited = exploited}
        .reason();
  };
  EXPECT_EQ(reason({"CVE-1", "CVE-2"}, false), "CVE-1, CVE-2");
  EXPECT_EQ(reason({"CVE-1"}, true), "CVE-1, being exploited");
  EXPECT_EQ(reason({}, true), "being exploited");
  // The title steps in when there is neither a CVE nor an exploit to name.
  EXPECT_EQ(reason({}, false), "A title");
}

}  // namespace
