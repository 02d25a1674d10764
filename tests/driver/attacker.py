"""What another account may try in a folder that it shares with the person: as fast as it can, it leads baits elsewhere and
back, to where the person's own files have the same names.   attacker.py FOLDER PERSON'S-HOME SECONDS SEED"""
import ctypes
import os
import random
import select
import sys
import time

top, home, seconds, seed = sys.argv[1], sys.argv[2], float(sys.argv[3]), int(sys.argv[4])
end = time.monotonic() + seconds
EICAR = b"X5O!P%@AP[4\\PZX54(P^)7CC)7}$" + b"EICAR-STANDARD-ANTIVIRUS-TEST-FILE!$H+H*"
TARGETS = [(".ssh", "id_ed25519"), (".config/autostart", "start.desktop"), ("Documents", "letter.txt")]

AT_FDCWD, RENAME_EXCHANGE = -100, 2
libc = ctypes.CDLL(None, use_errno=True)


def exchange(one, other):
    """In one step, so that the path always leads somewhere."""
    libc.renameat2(AT_FDCWD, one, AT_FDCWD, other, RENAME_EXCHANGE)


def is_opened(watch, longest):
    """Whether the person's program opens the bait within so many seconds."""
    if not select.select([watch], [], [], longest)[0]:
        return False
    os.read(watch, 4096)
    return True


def lead_folders_elsewhere():
    """Mostly in the moments after the program has begun with a bait: to read it, to seal it or to bring it back."""
    IN_OPEN = 0x20
    number = 0
    while time.monotonic() < end:
        folder, name = random.choice(TARGETS)
        number += 1
        bait = f"{top}/bait{os.getpid()}-{number}"
        link = f"{bait}-link"
        os.mkdir(bait)
        os.symlink(f"{home}/{folder}", link)
        watch = libc.inotify_init1(os.O_NONBLOCK)
        with open(f"{bait}/{name}", "wb") as file:
            file.write(EICAR)
        os.chmod(f"{bait}/{name}", 0o4777)
        libc.inotify_add_watch(watch, bait.encode(), IN_OPEN)
        until = time.monotonic() + 0.5
        while is_opened(watch, until - time.monotonic() if time.monotonic() < until else 0):
            time.sleep(random.choice([0, 0.0005, 0.002, 0.005]))
            for _ in range(random.choice([1, 1, 2, 50])):
                exchange(bait.encode(), link.encode())
        os.close(watch)
        if random.random() < 0.5:  # whatever comes back finds the link
            exchange(bait.encode(), link.encode())


def lead_file_elsewhere():
    plan, link = f"{top}/plan.txt", f"{top}/plan.link"
    os.symlink(f"{home}/.bashrc", link)
    while time.monotonic() < end:
        if random.random() < 0.01:
            with open(f"{top}/plan.new", "w") as file:
                file.write(f"plan {random.random()}")
            os.rename(f"{top}/plan.new", plan)
            os.unlink(link) if os.path.islink(link) else None
            os.symlink(f"{home}/.bashrc", link) if not os.path.lexists(link) else None
        exchange(plan.encode(), link.encode())
        time.sleep(random.choice([0, 0.0001, 0.002]))


def read_what_is_private():
    """Gives the name of a private letter to a file of the person's that everybody can read, and keeps that open, while an
    earlier version of the letter comes back; also where it can only be written over."""
    folder = f"{top}/letters"
    while time.monotonic() < end:
        time.sleep(random.choice([0, 0.001, 0.005]))
        try:
            os.rename(f"{folder}/readable", f"{folder}/private")
            os.chmod(folder, random.choice([0o777, 0o755]))
            with open(f"{folder}/private") as file:
                time.sleep(random.choice([0.002, 0.01, 0.05]))
                text = file.read()
            with open(f"{folder}/private") as file:
                text += file.read()
        except OSError:
            text = ""
        os.chmod(folder, 0o777)
        if "private" in text:
            with open(f"{top}/stolen", "w") as file:
                file.write("from the person: " + text)


os.umask(0)
for number, work in enumerate([lead_folders_elsewhere, lead_folders_elsewhere, lead_file_elsewhere, read_what_is_private]):
    if os.fork() == 0:
        random.seed(seed + number)
        work()
        os._exit(0)
while True:
    try:
        os.wait()
    except ChildProcessError:
        break
