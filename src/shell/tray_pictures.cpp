#include "shell/tray_pictures.h"

/// The pictures one behind the other, from the smallest to the largest.
extern "C" const uint8_t quelvane_tray_pictures[];

shell::Picture tray_picture(int size) {
  shell::Picture picture;
  const uint8_t* pixels = quelvane_tray_pictures;
  for (const int side : kTrayPictureSides) {
    picture = {side, {pixels, static_cast<std::size_t>(side) * side * 4}};
    if (size <= side) break;
    pixels += picture.pixels.size();
  }
  return picture;
}
