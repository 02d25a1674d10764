/*
 * Checks the JSON of an arrival: what was not filled in is written as null, not left out.
 */
#include "protection/monitors/device_arrivals.h"

#include <gtest/gtest.h>

TEST(DeviceArrivals, AreWrittenWithAllTheirKeys) {
  EXPECT_EQ(record::write(monitors::Arrival{"audio", "now", "ok", "Headphones"}),
            R"({"kind":"audio","at":"now","status":"ok","summary":"Headphones","advice":null,)"
            R"("usb_drives":null,"audio":null,"displays":null})");
}
