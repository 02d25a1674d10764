/*
 * Checks how raw readings about USB drives, sound devices and displays become a verdict with a
 * status, a summary and notes. The tables of cases fix the exact words and which rule wins when
 * several apply. Two further tests cover what lies around those rules: fill_needs_check(), which
 * adds what the protection service knows about the drives, and check_connected(), which runs a
 * reader for each kind under a time limit and explains a missing answer.
 */
#include "device_health/connected_devices.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <latch>
#include <thread>

#include "base/hasher.h"
#include "base/unstoppable.h"
#include "device_health/needs_check.h"
#include "scripted_service.h"

namespace {

using namespace std::chrono_literals;
using namespace device_health;
using testing::HasSubstr;
using enum HealthStatus;

RawUsbDrive drive(char letter, const char* file_system) {
  return {.letter = letter, .size_bytes = 64, .file_system = file_system, .serial = 0xAB};
}

TEST(UsbDrives, EachRuleInItsOrder) {
  // The letter is given in lower case and the label below has blanks around it; the summaries show
  // "E:" and "ARCHIVE".
  const RawUsbDrive good = drive('e', "exFAT");
  RawUsbDrive named = good;
  named.label = " ARCHIVE ";
  RawUsbDrive marked = named;
  // Both faults are set on this drive, and its note names only the needed check, so that rule
  // comes before the one for read-only drives.
  marked.needs_check = true;
  marked.read_only = true;
  RawUsbDrive locked = good;
  locked.read_only = true;
  const RawUsbDrive nameless = drive('F', "");
  const RawUsbDrive strange{.kind = RawUsbDrive::Kind::Unrecognised, .letter = 'G'};
  const RawUsbDrive silent{.kind = RawUsbDrive::Kind::Unreadable, .letter = 'H'};
  const RawUsbDrive inner{.kind = RawUsbDrive::Kind::NotUsb, .letter = 'C'};
  struct Case {
    std::vector<RawUsbDrive> drives;
    HealthStatus status;
    std::string summary;
    std::string last_note;
  };
  // A problem outweighs an unclear answer, which outweighs a good one, and the summary names only
  // the drives that led to the status. With named, nameless and locked it speaks of the locked one
  // alone, although nameless is unclear too. A drive that is not on USB is left out, so inner
  // alone reads as no drive at all.
  const std::vector<Case> cases = {
      {{inner}, NotAvailable, "No USB drive is plugged in", ""},
      {{good, marked},
       Warning,
       "Windows reports a problem with E: (ARCHIVE)",
       "Windows marks its file system as needing a check"},
      {{named, nameless, locked},
       Warning,
       "Windows reports a problem with E:",
       "Windows can read it but not write to it"},
      {{strange},
       Warning,
       "Windows reports a problem with G:",
       "Windows does not recognise the file system on it"},
      {{good, silent, nameless},
       NotAvailable,
       "Windows did not say whether it can read H: and F:",
       "Windows did not say which file system it has"},
      {{silent},
       NotAvailable,
       "Windows did not say whether it can read H:",
       "Windows did not say whether it can read it"},
      {{named}, Ok, "Windows reads E: (ARCHIVE)", "Windows reads its exFAT file system"},
      {{good, good}, Ok, "Windows reads all 2 USB drives", "Windows reads its exFAT file system"},
  };
  for (const Case& each : cases) {
    const UsbDrives judged = usb_verdict(each.drives);
    EXPECT_EQ(judged.verdict.status, each.status) << each.summary;
    EXPECT_EQ(judged.verdict.summary, each.summary);
    EXPECT_EQ(judged.drives.empty() ? "" : judged.drives.back().note, each.last_note);
    EXPECT_EQ(judged.verdict.advice.has_value(), each.status == Warning) << each.summary;
  }

  // Drives that are not on USB are dropped before the list is cut to 16: of 18 readings 17 are
  // left, then 16. Cutting first would leave only 15.
  std::vector<RawUsbDrive> many(18, good);
  many.front() = inner;
  EXPECT_EQ(usb_verdict(many).drives.size(), 16u);
  // The id is made from the serial number as eight hex digits (0xAB gives 000000AB), the file
  // system and the size. The letter is not part of it, so a drive keeps its id under another
  // letter.
  EXPECT_EQ(usb_verdict({good}).drives[0].id, hasher::sha256_bytes("usb:000000AB:exFAT:64"));
}

TEST(UsbDrives, TheServiceSaysWhetherTheyNeedACheck) {
  using protection_service::Reply;
  const UsbDrives drives = usb_verdict({drive('E', "exFAT"), drive('F', "NTFS"), drive('G', "")});
  // Only E: ends up with a problem. Its answer is matched although the letter is in lower case, F:
  // has no answer, and G: and X: were never asked about: G: has no known file system and X: is not
  // among the drives.
  const std::vector<NeedsCheck> answers = {{"e:", true}, {"F:", std::nullopt}, {"G:", true}, {"X:", true}};
  // The replies are used in this order: the status by refresh(), the data by the second
  // fill_needs_check(), the refusal by the third. The first call must send nothing, or it would
  // use up the status.
  auto service = std::make_unique<ScriptedService>(std::deque<Result<Reply>>{
      Reply(protection_service::Status{}), Reply(protection_service::Data{record::to_json(answers)}),
      Reply(protection_service::Refused{"No."})});
  // Stays valid after the move below, which hands over the pointer and leaves the object where it
  // is, for as long as link lives.
  const ScriptedService& asked = *service;
  protection_service::ServiceLink link(std::move(service), true);
  EXPECT_EQ(fill_needs_check(link, drives).verdict, drives.verdict) << "nobody carries the work yet";
  link.refresh();
  EXPECT_EQ(fill_needs_check(link, drives).verdict.summary, "Windows reports a problem with E:");
  EXPECT_THAT(asked.asked, HasSubstr(R"({"op":"usb_needs_check","letters":["E:","F:"]})"));
  EXPECT_EQ(fill_needs_check(link, drives).verdict, drives.verdict) << "the service refused";
}

TEST(SoundDevices, EachRuleInItsOrder) {
  const RawAudio out{.name = "Speakers", .form_factor = 1, .is_default = true};
  const RawAudio in{.name = "Desk", .form_factor = 4, .output = false, .is_default = true};
  RawAudio spare = out;
  spare.is_default = false;
  // It has no name, so the texts call it "Microphone".
  RawAudio off{.name = "", .output = false, .enabled = false};
  struct Case {
    std::vector<RawAudio> devices;
    HealthStatus status;
    std::string summary;
    std::string last_note;
  };
  const std::string off_note =
      "Turned off in Windows' sound settings. To use it: Settings → System → Sound → All sound devices, "
      "choose "
      "it, then Allow";
  // Devices that are on and chosen as default are named in the summary. If none is the default,
  // those that are on are counted instead. A device that is turned off leads to a warning only
  // when nothing else is there; next to working ones it is just mentioned, and the status stays
  // Ok.
  const std::vector<Case> cases = {
      {{},
       NotAvailable,
       "No sound device is connected: Windows lists no speakers, headphones or microphone that is plugged in",
       ""},
      {{off}, Warning, "Microphone is turned off in Windows' sound settings", off_note},
      {{spare, out, in},
       Ok,
       "Sound plays through Speakers, and Windows records from Desk",
       "Windows records from it"},
      {{out}, Ok, "Sound plays through Speakers", "Windows plays sound through it"},
      {{in, spare},
       Ok,
       "Windows records from Desk",
       "On. Windows plays sound through another device: Settings → System → Sound chooses which"},
      {{spare, spare, off},
       Ok,
       "Windows lists 2 sound devices on. Turned off in Windows' sound settings: Microphone",
       off_note},
  };
  for (const Case& each : cases) {
    const Audio judged = audio_verdict(each.devices);
    EXPECT_EQ(judged.verdict.status, each.status) << each.summary;
    EXPECT_EQ(judged.verdict.summary, each.summary);
    EXPECT_EQ(judged.devices.empty() ? "" : judged.devices.back().note, each.last_note);
  }
  // The whole text is compared, so the names and the order of the fields are fixed too. For a
  // device that is off, "default" is null and not false, and its own status is not_available
  // although the verdict on all devices is a warning.
  EXPECT_EQ(record::write(audio_verdict({off}).devices[0]),
            R"({"name":"Microphone","direction":"input","kind":"other","state":"turned_off","default":null,)"
            R"("status":"not_available","note":")" +
                off_note + R"("})");
  EXPECT_EQ(audio_verdict(std::vector(40, out)).devices.size(), 32u);
}

TEST(Displays, EachRuleInItsOrder) {
  const RawDisplay good{.name = "A",
                        .refresh_hz = 60,
                        .current = Resolution{2560, 1440},
                        .preferred = Resolution{2560, 1440},
                        .technology = 5,
                        .in_use = true};
  RawDisplay small = good;
  small.name = "B";
  small.current = Resolution{1920, 1080};
  RawDisplay dark = good;
  dark.name = "";
  dark.in_use = false;
  RawDisplay vague = good;
  vague.name = "C";
  vague.current.reset();
  // This technology value marks a screen that is part of the computer. It is no external display,
  // so a list with nothing else reads as none connected.
  RawDisplay built_in = good;
  built_in.technology = 1u << 31;
  struct Case {
    std::vector<RawDisplay> displays;
    HealthStatus status;
    std::string summary;
  };
  // A warning comes before a missing resolution, and that before Ok. With vague, small and dark
  // the summary names only the last two, and the one without a name is called "Display". One
  // display alone gets its full note as the summary, several get a shorter sentence.
  const std::vector<Case> cases = {
      {{built_in}, NotAvailable, "No external display connected"},
      {{dark}, Warning, "Display: Windows detects it but shows nothing on it"},
      {{small}, Warning, "B: Shows 1920 × 1080; the display's own best is 2560 × 1440"},
      {{good}, Ok, "A: Shows 2560 × 1440 at 60 Hz"},
      {{vague}, NotAvailable, "C: Windows shows the desktop on it, and did not say at what resolution"},
      {{good, good}, Ok, "Windows shows the desktop on all 2 external displays"},
      {{good, vague}, NotAvailable, "Windows did not say at what resolution C shows"},
      {{vague, small, dark}, Warning, "B and Display need a look"},
  };
  for (const Case& each : cases) {
    const Displays judged = display_verdict(each.displays);
    EXPECT_EQ(judged.verdict.status, each.status) << each.summary;
    EXPECT_EQ(judged.verdict.summary, each.summary);
  }
  EXPECT_EQ(display_verdict({good}).displays[0].connection, "HDMI");
  RawDisplay unknown = good;
  // An unknown value leaves the connection out but still counts as external. It has the top bit
  // set just like the value of built_in, so the whole number must be compared and not that bit.
  unknown.technology = ~0u;
  EXPECT_EQ(display_verdict({unknown}).displays[0].connection, std::nullopt);
}

TEST(ConnectedDevices, EachKindSaysWhyItIsNotThere) {
  // No reader is set at all, which is told apart from a reader that fails, as below.
  const ConnectedDevices nobody_looked = check_connected({}, 10s, {});
  EXPECT_EQ(nobody_looked.usb_drives.verdict.summary, "Not checked on this system yet");
  EXPECT_EQ(nobody_looked.audio.verdict.summary, "Not checked on this system yet");
  EXPECT_EQ(nobody_looked.displays.verdict.summary, "Not checked on this system yet");
  const auto fail = [] { return error::config("no answer"); };
  const ConnectedDevices none =
      check_connected({.usb_drives = fail, .audio = fail, .displays = fail}, 10s, {});
  EXPECT_EQ(none.usb_drives.verdict.summary, "This computer did not say which USB drives are plugged in");
  EXPECT_EQ(none.audio.verdict.summary, "This computer did not say which sound devices there are");
  EXPECT_EQ(none.displays.verdict.summary, "This computer did not say which displays are connected");

  DeviceReaders readers;
  // Shared with the reader, which may go on running after check_connected() has given up on it.
  const auto released = std::make_shared<std::latch>(1);
  readers.usb_drives = [released]() -> Result<std::vector<RawUsbDrive>> {
    released->wait();
    return std::vector<RawUsbDrive>();
  };
  readers.audio = [] { return std::vector{RawAudio{.name = "Speakers", .is_default = true}}; };
  // The USB reader waits for the latch and can't answer within the second. That costs only its own
  // answer: the sound devices are still reported.
  const ConnectedDevices late = check_connected(readers, 1s, {});
  EXPECT_EQ(late.usb_drives.verdict.summary,
            "This computer did not answer within 1 seconds. Run the check again later.");
  EXPECT_EQ(late.audio.verdict.summary, "Sound plays through Speakers");
  // Lets the late reader finish and then waits for it, so that it does not run on into other
  // tests. The hour is only an upper limit.
  released->count_down();
  unstoppable::all_ended(std::chrono::steady_clock::now() + 1h);
}

}  // namespace
