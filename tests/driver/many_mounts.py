"""Mounts as much as the system lets a plain account mount, under the longest names: its table then has 32 MB. Needs root,
which stands in for the program that does it for everybody.   many_mounts.py FOLDER"""
import ctypes
import os
import sys

LONGEST_PATH, LONGEST_NAME = 4095, 255
libc = ctypes.CDLL(None)
os.chdir(sys.argv[1])
room = LONGEST_PATH - len(sys.argv[1])
while room > 2 * LONGEST_NAME:
    os.mkdir(" " * LONGEST_NAME)  # the system writes each blank with four letters
    os.chdir(" " * LONGEST_NAME)
    room -= LONGEST_NAME + 1
for number in range(999):
    name = str(number).rjust(min(room - 1, LONGEST_NAME))
    os.mkdir(name)
    if libc.mount(b" " * LONGEST_PATH, name.encode(), b"tmpfs", 0, b"size=4k") != 0:
        sys.exit("no such mount here")
