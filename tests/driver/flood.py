"""What another account may do in a folder of its own to keep the person's program busy, or to fill disk and memory.
flood.py FOLDER, until it is killed"""
import io
import os
import sys
import time
import zipfile

top = sys.argv[1]
EICAR = "X5O!P%@AP[4\\PZX54(P^)7CC)7}$" + "EICAR-STANDARD-ANTIVIRUS-TEST-FILE!$H+H*"


def harmful_archive_with_names(folder, size, count):
    """It takes room here only once."""
    os.chdir(folder)
    with zipfile.ZipFile("0.zip", "w") as archive:
        archive.writestr("photo.jpg", os.urandom(size))
        archive.writestr("test.com", EICAR)
    for number in range(1, count):
        os.link("0.zip", f"{number}.zip")


def names_that_nobody_else_may_delete(folder):
    os.chmod(folder, 0o755)
    harmful_archive_with_names(folder, 2_000_000, 1500)


def names_that_anybody_may_delete(folder):
    harmful_archive_with_names(folder, 4_000_000, 60)


def folders_in_folders(folder):
    """Chains of them, each with a path as long as the system takes, are moved to the end of each other once they are
    watched."""
    ends = []
    for number in range(20):
        os.mkdir(f"{folder}/{number}")
        os.chdir(f"{folder}/{number}")
        for _ in range(16):
            os.mkdir("d" * 248)
            os.chdir("d" * 248)
        open("one", "w").close()
        ends.append(os.open(".", os.O_PATH))
    time.sleep(2)
    for number in range(1, 20):
        os.rename(f"{folder}/{number}", "next", dst_dir_fd=ends[number - 1])
    while True:
        for end in ends[1:]:
            os.rename("one", "other", src_dir_fd=end, dst_dir_fd=end)
            os.rename("other", "one", src_dir_fd=end, dst_dir_fd=end)


os.umask(0)
for work in [names_that_anybody_may_delete, folders_in_folders, names_that_nobody_else_may_delete]:
    os.mkdir(f"{top}/{work.__name__}")
    if os.fork() == 0:
        work(f"{top}/{work.__name__}")
        os._exit(0)
    time.sleep(1)
while True:
    time.sleep(1)
