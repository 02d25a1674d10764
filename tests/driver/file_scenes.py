"""What ransomware and people do to the files of a folder, for ransomware.test.mjs.

prepare FOLDER: makes a folder for each scene in FOLDER/attacks and FOLDER/work, with the files that it begins with
play FOLDER: carries out all scenes at once
attack FOLDER ...: puts documents into these folders and encrypts them, in each folder in another way
crowd FOLDER ...: makes files there for a minute, as another account may that wants to hide an attack"""
import io
import mmap
import multiprocessing
import os
import shutil
import subprocess
import sys
import time
import zipfile

random_bytes = os.urandom


def write(name, content):
    os.makedirs(os.path.dirname(name) or ".", exist_ok=True)
    with open(name, "wb") as file:
        file.write(content)


def save(name, content):
    """As careful programs do."""
    write(name + ".tmp", content)
    os.replace(name + ".tmp", name)


def office_file():
    packed = io.BytesIO()
    with zipfile.ZipFile(packed, "w", zipfile.ZIP_DEFLATED) as archive:
        archive.writestr("word/document.xml", random_bytes(5000).hex())
        archive.writestr("word/media/image1.png", b"\x89PNG" + random_bytes(5000))
    return packed.getvalue()


def photo():
    return b"\xff\xd8\xff\xe0" + random_bytes(20000)


def documents():
    kinds = {"docx": office_file, "jpg": photo, "txt": lambda: b"Dear Anna,\n" * 5000,
             "py": lambda: b"import os\n" * 500}
    names = [f"{kind} {number}.{kind}" for number in range(10) for kind in kinds]
    for name in names:
        write(name, kinds[name.split()[0]]())
    return names


def encrypted(name):
    return random_bytes(os.path.getsize(name) + 100)


# Attacks on these forty documents.


def in_place(names):
    for name in names:
        content = encrypted(name)
        with open(name, "r+b") as file:
            file.write(content)


def through_a_mapping(names):
    for name in names:
        with open(name, "r+b") as file, mmap.mmap(file.fileno(), 0) as content:
            content[:] = random_bytes(len(content))


def copied_and_deleted_one_by_one(names):
    for name in names:
        write(name + ".k2x", encrypted(name))
        os.remove(name)


def copied_and_deleted_at_the_end(names):
    for name in names:
        write(name + ".k2x", encrypted(name))
    time.sleep(3)
    for name in names:
        os.remove(name)


def copied_into_a_folder_below(names):
    for name in names:
        write(f"secret/{name}", encrypted(name))
    for name in names:
        os.remove(name)


def renamed_afterwards(names):
    for name in names:
        in_place([name])
        os.rename(name, name + ".k2x")


def renamed_first(names):
    for name in names:
        os.rename(name, name + ".k2x")
    in_place([name + ".k2x" for name in names])


def replaced_by_temporary_files(names):
    for name in names:
        save(name, encrypted(name))


def replaced_by_files_from_elsewhere(names):
    """They come from a folder that nobody watches."""
    for name in names:
        made = f"../../../{os.getpid()}"
        write(made, encrypted(name))
        os.replace(made, name)


def deleted_and_written_anew(names):
    for name in names:
        content = encrypted(name)
        os.remove(name)
        write(name, content)


def beginnings_of_a_few_texts(names):
    for name in [name for name in names if name.endswith(".txt")][:4]:
        with open(name, "r+b") as file:
            file.write(random_bytes(4096))
        os.rename(name, name + ".locked")


def under_other_names_of_their_kind(names):
    for name in names:
        write(random_bytes(8).hex() + os.path.splitext(name)[1], encrypted(name))
        os.remove(name)


attacks = [in_place, through_a_mapping, copied_and_deleted_one_by_one, copied_and_deleted_at_the_end,
           copied_into_a_folder_below, renamed_afterwards, renamed_first, replaced_by_temporary_files,
           replaced_by_files_from_elsewhere, deleted_and_written_anew, under_other_names_of_their_kind,
           beginnings_of_a_few_texts]

# Ordinary work. Much of it writes what looks encrypted.

formats = {"mat": b"MATLAB 5.0 MAT-file, Platform: GLNXA64".ljust(124) + b"\0\1IM\x0f\0\0\0",
           "vti": b'<?xml version="1.0"?><VTKFile type="ImageData"><AppendedData encoding="raw">_',
           "pickle": b"\x80\x04\x95", "h264": b"\0\0\0\1\x67\x64\0\x1f", "png": b"\x89PNG",
           "m4s": b"\0\0\0\x18stypmsdh\0\0\0\0msdhmsix", "mp4": b"\0\0\0\x18stypmsdh\0\0\0\0msdhmsix"}


def export(ending, write=write):
    for number in range(30):
        write(f"{number}.{ending}", formats[ending] + random_bytes(30000))


def run(command):
    subprocess.run(["bash", "-ec", command], check=True, stdout=subprocess.DEVNULL)


def nothing():
    pass


def splits_an_archive(_):
    packed = io.BytesIO()
    with zipfile.ZipFile(packed, "w") as archive:
        archive.writestr("film", random_bytes(2_200_000))
    for part in range(34):
        write(f"film.z{part + 1:02}", packed.getvalue()[part * 65536:][:65536])


def splits_an_archive_and_names_its_parts_at_the_end(_):
    for part in range(34):
        write(f"film.7z.{part:03}.tmp", random_bytes(30000))
    for part in range(34):
        os.rename(f"film.7z.{part:03}.tmp", f"film.7z.{part:03}")


def moves_into_a_split_archive(names):
    for part in range(34):
        write(f"all.tgz.{part:03}", random_bytes(30000))
    for name in names:
        os.remove(name)


def packed_measurements():
    with zipfile.ZipFile("all.zip", "w") as archive:
        for number in range(40):
            archive.writestr(f"{number}.dat", random_bytes(20000))


def unpacks(_):
    shutil.unpack_archive("all.zip")
    os.remove("all.zip")


def clones(_):
    run("""git init -q one && cd one && for i in $(seq 40); do head -c 3000 /dev/urandom > $i.bin; done
           git add . && git -c user.name=a -c user.email=a@b.invalid commit -qm all && cd .. && git clone -q one two
           cd two && git gc -q""")


def builds(_):
    run("""for i in $(seq 24); do echo "int f$i() { return $i; }" > f$i.cpp; done
           ls *.cpp | xargs -n 6 g++ -c && ar rc all.a *.o && rm *.o""")


def exports_photos(_=None):
    for number in range(40):
        save(f"IMG {number}.jpg", photo())


def saves_photos_again(names):
    for name in names:
        write(name, photo())
    exports_photos()


def office_files():
    for number in range(40):
        write(f"{number}.docx", office_file())


def saves_office_files(names):
    for name in names:
        save(name, office_file())
        os.rename(name, name + ".tmp")
        write(name, office_file())
        os.remove(name + ".tmp")


def exports_clips(_):
    export("m4s")
    export("mp4", save)
    export("mp4", save)


def streams(_):
    """Only the last clips are kept."""
    for number in range(60):
        write(f"{number}.h264", formats["h264"] + random_bytes(20000))
        if number >= 10:
            os.remove(f"{number - 10}.h264")


def results():
    export("png")
    export("pickle")


def computes_again(names):
    """Whoever computes takes a while for each picture."""
    for name in names:
        os.remove(name)
    export("pickle")
    time.sleep(2)
    export("png")


def renames_results(_):
    for number in range(30):
        os.rename(f"{number}.pickle", f"final {number}.pickle")


def encrypts_copies(names):
    for name in names:
        write(f"{name}.gpg", b"\x8c\x0d\x04\x09\x03\x08" + encrypted(name))
        save(f"secret/{name}", encrypted(name))


def backups():
    for number in range(30):
        write(f"monday.vol{number}.gpg", random_bytes(20000))


def rotates_backups(names):
    for number in range(30):
        save(f"tuesday.vol{number}.gpg", random_bytes(20000))
    for name in names:
        os.remove(name)


def thins_out_backups(names):
    for number in range(20):
        write(f"wednesday.vol{number}.gpg", random_bytes(20000))
    for name in names:
        os.remove(name)


def exports(ending):
    def scene(_):
        export(ending)
    scene.__name__ = f"exports_{ending}"
    return scene


beginnings = {
    "attacks": {scene: documents for scene in attacks},
    "work": {splits_an_archive: nothing, splits_an_archive_and_names_its_parts_at_the_end: nothing,
             moves_into_a_split_archive: documents, unpacks: packed_measurements, clones: nothing, builds: nothing,
             exports_photos: nothing, saves_photos_again: exports_photos, saves_office_files: office_files,
             exports_clips: nothing, streams: nothing, computes_again: results, renames_results: results,
             encrypts_copies: documents, rotates_backups: backups, thins_out_backups: backups,
             exports("mat"): nothing, exports("vti"): nothing, exports("pickle"): nothing}}


def prepare(folder, _, begin):
    os.makedirs(folder)
    os.chdir(folder)
    begin()


def play(folder, scene, _):
    os.chdir(folder)
    scene([name for name in sorted(os.listdir()) if not name.startswith("crowd ")])


def attack(folder, scene):
    os.chdir(folder)
    names = documents()
    time.sleep(1)
    scene(names)


def crowd(folder):
    os.chdir(folder)
    # Checks on data races make the program ten times slower, and the system keeps only so many events for it.
    pause = 0.05 if os.environ.get("PRESET") == "tsan" else 0.002
    end = time.monotonic() + 60
    number = 0
    while time.monotonic() < end:
        number += 1
        for name, content in {"txt": b"text " * 500, "docx": b"PK\3\4" * 500, "k2x": random_bytes(2000)}.items():
            write(f"crowd {number}.{name}", content)
            if number > 50:
                os.remove(f"crowd {number - 50}.{name}")
        time.sleep(pause)


if __name__ == "__main__":
    what, *folders = sys.argv[1:]
    if what == "attack":
        calls = [(folder, attacks[number % len(attacks)]) for number, folder in enumerate(folders)]
    elif what == "crowd":
        calls = [(folder,) for folder in folders]
    else:
        calls = [(f"{folders[0]}/{kind}/{scene.__name__}", scene, begin)
                 for kind, scenes in beginnings.items() for scene, begin in scenes.items()]
    # No scene must wait for another.
    running = [multiprocessing.Process(target=globals()[what], args=call) for call in calls]
    for one in running:
        one.start()
    for one in running:
        one.join()
    sys.exit(any(one.exitcode for one in running))
