# Mounts a folder that lets itself be found, and never answers who looks into it or reads its one file, "letter.txt". Not
# even a kill frees a thread that waits for it, before this ends. With "lists" it says what it holds, until somebody reads
# that.   hanging_folder.py FOLDER [lists]
import ctypes, os, struct, sys

LOOK_UP, FORGET, GET_FACTS, OPEN, READ, INTERRUPT, BEGIN, OPEN_FOLDER, LIST, FORGET_MANY = 1, 2, 3, 14, 15, 36, 26, 27, 28, 42
ROOT, LETTER = 1, 2
NOT_FOUND, UNKNOWN = -2, -38


def facts(node):
    mode, size = (0o40755, 0) if node == ROOT else (0o100644, 5000)
    return struct.pack("<6Q10I", node, size, 8, 1, 1, 1, 0, 0, 0, mode, 1, 0, 0, 0, 4096, 0)


def answer(question, node, text):
    if question == BEGIN:
        return 0, struct.pack("<4I2H2I2H", 7, 31, 65536, 0, 12, 9, 65536, 1, 16, 0) + bytes(28)
    if question == GET_FACTS:
        return 0, struct.pack("<Q2I", 1000, 0, 0) + facts(node)
    if question == LOOK_UP:
        if text.rstrip(b"\0") != b"letter.txt":
            return NOT_FOUND, b""
        return 0, struct.pack("<4Q2I", LETTER, 0, 1000, 1000, 0, 0) + facts(LETTER)
    if question in (OPEN, OPEN_FOLDER):
        return 0, bytes(16)
    if question == LIST:
        is_first = text[8:16] == bytes(8)
        return 0, struct.pack("<2Q2I16s", LETTER, 1, 10, 8, b"letter.txt") if is_first else b""
    return UNKNOWN, b""


device = os.open("/dev/fuse", os.O_RDWR)
how = f"fd={device},rootmode=40755,user_id=0,group_id=0,allow_other".encode()
if ctypes.CDLL(None).mount(b"hanging", sys.argv[1].encode(), b"fuse.hanging", 0, how) != 0:
    sys.exit("no such mounts here")
print("mounted", flush=True)
never = {READ, FORGET, FORGET_MANY, INTERRUPT} | (set() if "lists" in sys.argv[2:] else {OPEN_FOLDER})
while True:
    request = os.read(device, 1 << 20)
    question, number, node = struct.unpack("<4xIQQ", request[:24])
    if question == READ:
        never.add(OPEN_FOLDER)
    if question not in never:
        failure, body = answer(question, node, request[40:])
        os.write(device, struct.pack("<IiQ", 16 + len(body), failure, number) + body)
