#!/bin/sh
# Draws mark.svg at every size of the tray picture, as raw pixels one behind the other (see src/tray_pictures.cpp).
# Run it after a change of the mark. Needs librsvg2-bin and imagemagick.
set -e
cd "$(dirname "$0")"
for side in 16 20 24 28 32 40 48; do
  rsvg-convert --width $side --height $side mark.svg | convert png:- -depth 8 rgba:-
done > tray_pictures.rgba
