# Mounts a folder that a program answers for, as on another computer, until it falls silent. From then on not even a kill
# frees a thread that waits for it, before this ends.
#   hanging_folder.py FOLDER MOMENT [KIND]     KIND of mount, such as fuse.gocryptfs
# MOMENT: the request that is the first without an answer (see MOMENTS), "slow" for answers after 50 ms and 50,000 files
# more, "a slow line" for one with a large harmful file more, or "never". After a line of input it answers again.
import ctypes, errno, io, os, stat, struct, sys, threading, time, zipfile

LOOK_UP, FORGET, GET_FACTS, SET_FACTS, MAKE_FILE, MAKE_FOLDER, UNLINK, REMOVE_FOLDER, RENAME = 1, 2, 3, 4, 8, 9, 10, 11, 12
OPEN, READ, WRITE, SPACE, CLOSE, FLUSH, BEGIN, OPEN_FOLDER, LIST, CLOSE_FOLDER = 14, 15, 16, 17, 18, 25, 26, 27, 28, 29
INTERRUPT, FORGET_MANY = 36, 42
MOMENTS = {
    "a folder is opened": (OPEN_FOLDER,),
    "a folder is listed": (LIST,),
    "a file is looked up": (LOOK_UP,),
    "a file is opened": (OPEN,),
    "a file is read": (READ,),
    "a file is closed": (FLUSH,),
    "a file is taken into quarantine": (RENAME, UNLINK),
    "a file comes back from there": (MAKE_FILE,),
}
HARMFUL = b"X5O!P%@AP[4\\PZX54(P^)7CC)7}$" + b"EICAR-STANDARD-ANTIVIRUS-TEST-FILE!$H+H*"  # in one piece, this would be one
ROOT = 1


class Node:
    """A file with its content, or a folder with the numbers of what is in it by name."""

    def __init__(self, content):
        self.content, self.changed = content, time.time_ns()


nodes = {}


def add(folder, name, content):
    number = len(nodes) + 1
    nodes[number] = Node(content)
    if folder:
        nodes[folder].content[name] = number
        nodes[folder].changed = time.time_ns()
    return number


def is_folder(node):
    return isinstance(nodes[node].content, dict)


def facts(node):
    seconds, parts = divmod(nodes[node].changed, 10**9)
    mode = stat.S_IFDIR | 0o755 if is_folder(node) else stat.S_IFREG | 0o644
    size = 0 if is_folder(node) else len(nodes[node].content)
    return struct.pack("<6Q10I", node, size, 8, *[seconds] * 3, *[parts] * 3, mode, 1, os.getuid(), os.getgid(), 0, 4096, 0)


def entry(node):
    return struct.pack("<4Q2I", node, 0, 0, 0, 0, 0) + facts(node)


def listed(node, offset, room):
    body = b""
    for place, (name, number) in list(enumerate(nodes[node].content.items(), 1))[offset:]:
        kind = stat.S_IFDIR >> 12 if is_folder(number) else stat.S_IFREG >> 12
        one = struct.pack("<2Q2I", number, place, len(name), kind) + name
        one += bytes(-len(one) % 8)
        if len(body) + len(one) > room:
            break
        body += one
    return body


def answer(question, node, text):
    """Raises a KeyError for what isn't there."""
    if question == BEGIN:
        return struct.pack("<4I2H2I2H", 7, 31, 65536, 0, 12, 9, 65536, 1, 16, 0) + bytes(28)
    if question == SPACE:
        return struct.pack("<5Q4I", 1 << 30, 1 << 29, 1 << 29, 1 << 20, 1 << 19, 4096, 255, 4096, 0) + bytes(24)
    if question in (OPEN, OPEN_FOLDER):
        return bytes(16)
    if question in (CLOSE, CLOSE_FOLDER, FLUSH):
        return b""
    if question == LIST:
        return listed(node, *struct.unpack("<8xQI", text[:20]))
    if question == READ:
        offset, size = struct.unpack("<8xQI", text[:20])
        return bytes(nodes[node].content[offset : offset + size])

    if question == LOOK_UP:
        return entry(nodes[node].content[text.rstrip(b"\0")])
    if question == MAKE_FILE:
        return entry(add(node, text[16:].rstrip(b"\0"), bytearray()))
    if question == MAKE_FOLDER:
        return entry(add(node, text[8:].rstrip(b"\0"), {}))
    if question in (UNLINK, REMOVE_FOLDER):
        del nodes[node].content[text.rstrip(b"\0")]
        return b""
    if question == RENAME:
        name, new_name = text[8:].split(b"\0")[:2]
        nodes[struct.unpack("<Q", text[:8])[0]].content[new_name] = nodes[node].content.pop(name)
        return b""

    if question == WRITE:
        offset, size = struct.unpack("<8xQI", text[:20])
        nodes[node].content[offset : offset + size] = text[40 : 40 + size]
        nodes[node].changed = time.time_ns()
        return struct.pack("<2I", size, 0)
    if question == SET_FACTS:
        changes, size = struct.unpack("<I12xQ", text[:24])
        if changes & 8:
            del nodes[node].content[size:]
    if question in (GET_FACTS, SET_FACTS):
        return struct.pack("<Q2I", 0, 0, 0) + facts(node)
    raise NotImplementedError


def reply(number, failure, body=b""):
    os.write(device, struct.pack("<IiQ", 16 + len(body), -failure, number) + body)


def carry_out(question, number, node, text):
    try:
        reply(number, 0, answer(question, node, text))
    except KeyError:
        reply(number, errno.ENOENT)
    except NotImplementedError:
        reply(number, errno.ENOSYS)


def harmful_archive(size):
    archive = io.BytesIO()
    with zipfile.ZipFile(archive, "w") as inside:
        inside.writestr("test.com", HARMFUL)
        inside.writestr("photo.jpg", os.urandom(size))
    return bytearray(archive.getvalue())


class Line:
    """What is written is taken over at once until so much of it is on its way. All other requests arrive behind that."""

    BYTES_A_SECOND, MOST_SECONDS = 1_000_000, 2.5

    def __init__(self):
        self.free_at = 0

    def seconds_for(self, question, size):
        now = time.monotonic()
        self.free_at = max(self.free_at, now) + size / self.BYTES_A_SECOND
        return self.free_at - now - (self.MOST_SECONDS if question == WRITE else 0)


def is_moment(question, node, text):
    if question == LOOK_UP:
        found = nodes[node].content.get(text.rstrip(b"\0"))
        return LOOK_UP in last and found is not None and not is_folder(found)
    return question in last


folder, moment, kind = (sys.argv[1:] + ["fuse.hanging"])[:3]
add(None, b"", {})
add(ROOT, b"letter.txt", bytearray(b"Dear Anna\n" * 500))
add(add(ROOT, b"deeper", {}), b"test.com", bytearray(HARMFUL))
is_slow = moment == "slow"
for i in range(50_000 if is_slow else 0):
    add(ROOT, b"note%d.txt" % i, bytearray(b"Note %d\n" % i))
line = Line() if moment == "a slow line" else None
if line:
    add(ROOT, b"large.zip", harmful_archive(6_000_000))
last = MOMENTS.get(moment, ())

device = os.open("/dev/fuse", os.O_RDWR)
how = f"fd={device},rootmode=40755,user_id={os.getuid()},group_id={os.getgid()},allow_other".encode()
if ctypes.CDLL(None).mount(b"hanging", folder.encode(), kind.encode(), 0, how) != 0:
    sys.exit("no such mounts here")
os.write(1, b"mounted\n")  # at once, whatever Python does with lines
while True:
    request = os.read(device, 1 << 20)
    question, number, node = struct.unpack("<4xIQQ", request[:24])
    text = request[40:]
    if question in (FORGET, FORGET_MANY, INTERRUPT):
        continue
    if is_moment(question, node, text):
        os.write(1, b"silent\n")
        sys.stdin.readline()  # who closes the device frees everybody
        last = ()
    seconds = 0.05 if is_slow else line.seconds_for(question, len(request)) if line else 0
    if seconds > 0 and question != BEGIN:
        threading.Timer(seconds, carry_out, (question, number, node, text)).start()
    else:
        carry_out(question, number, node, text)
