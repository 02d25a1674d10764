/*
 * Asks for tray pictures of many sizes and checks the side that was chosen and then the pixels
 * themselves.
 */
#include "shell/tray_pictures.h"

#include <gtest/gtest.h>

namespace {

TEST(TrayPictures, TheSmallestThatIsLargeEnough) {
  // Each side is tried with its own size or the one just above the side before: 17 no longer fits
  // 16 and gives 20. Beyond 48 the largest has to do.
  for (const auto& [size, side] : std::vector<std::pair<int, int>>{{0, 16},
                                                                   {16, 16},
                                                                   {17, 20},
                                                                   {24, 24},
                                                                   {25, 28},
                                                                   {32, 32},
                                                                   {33, 40},
                                                                   {40, 40},
                                                                   {41, 48},
                                                                   {1000, 48}}) {
    const shell::Picture picture = tray_picture(size);
    EXPECT_EQ(picture.side, side) << size;
    // Four bytes a pixel, the last being its opacity.
    ASSERT_EQ(picture.pixels.size(), static_cast<std::size_t>(side) * side * 4);
    // Each is one whole picture of the mark: clear in its corner, solid in its middle.
    EXPECT_EQ(picture.pixels[3], 0) << size;
    // With side 16 the middle is pixel 8 * 16 + 8 = 136, its opacity byte 547.
    EXPECT_EQ(picture.pixels[(side / 2 * side + side / 2) * 4 + 3], 255) << size;
  }
}

}  // namespace
