/*
 * Checks reading and writing JSON, first as bare values and then as records whose members follow a
 * compile-time list called `fields`. A text goes through `json::parse` or `record::read`, and the
 * result is judged by its error, by a member or by writing it back as text. The small structs show
 * the ways a member can be listed: plain, left out when empty, defaulted, flattened, or told apart
 * by a tag.
 */
#include <gtest/gtest.h>

#include "base/record.h"

namespace {

TEST(Json, RefusesWhatIsNotOneWholeValue) {
  struct Case {
    std::string text;
    std::string reason;
  };
  const std::string deep(200, '[');
  // Columns count from 1, and an error found after a token is reported behind it: in
  // `{"a":1,"a":2}` the second key ends at column 10, so the duplicate is told at 11. The 200
  // brackets fail at column 129, so 128 levels are still accepted.
  for (const auto& [text, reason] : std::vector<Case>{
           {"", "unexpected end at line 1 column 1"},
           {"{\"a\":1,\"a\":2}", "duplicate field `a` at line 1 column 11"},
           {"[1] 2", "trailing characters at line 1 column 5"},
           {"[1,\n 01]", "invalid number at line 2 column 4"},
           {"\"\xff\"", "invalid UTF-8 in a text at line 1 column 4"},
           {"\"\\ud800\"", "lone surrogate at line 1 column 8"},
           {"{\"a\" 1}", "expected `:` at line 1 column 6"},
           {deep, "too many levels at line 1 column 129"},
       }) {
    const Result<Json> read = json::parse(text);
    ASSERT_FALSE(read.ok()) << text;
    EXPECT_EQ(read.error().message, reason);
  }
}

TEST(Json, WritesWhatItReads) {
  // The first two numbers are 2^64-1 and -2^63, which no single 64-bit integer type can hold both
  // of. 50.0 keeps its `.0`, so a fraction does not come back as a whole number.
  const std::string text =
      R"({"whole":18446744073709551615,"below":-9223372036854775808,"half":50.0,"large":100000.0,"small":0.1,"text":"a\"\\\n\u0001é😀","list":[],"none":null,"yes":true})";
  EXPECT_EQ(json::write(json::parse(text).value()), text);
  EXPECT_EQ(json::write(Json("bad \xff byte")), "\"bad \uFFFD byte\"");
}

struct Inner {
  std::string id;
  static constexpr auto fields = record::fields(record::field("id", &Inner::id));
};

// `sha256` and `note` are both optional but differ when empty: the first is written as null, the
// second not at all.
struct Sample {
  uint32_t count = 0;
  std::optional<std::string> sha256;
  std::optional<std::string> note;
  uint64_t unchanged = 7;
  std::vector<Inner> items;
  static constexpr auto fields = record::fields(
      record::field("count", &Sample::count), record::field("sha256", &Sample::sha256),
      record::left_out("note", &Sample::note), record::or_default("unchanged", &Sample::unchanged),
      record::field("items", &Sample::items));
};

TEST(Record, KeepsToItsFieldList) {
  // Members may come in another order, an unlisted one is passed over, and `unchanged` keeps its
  // initial 7 when missing.
  const Sample sample = record::read<Sample>(R"({"items":[{"id":"x"}],"other":1,"count":5})").value();
  EXPECT_EQ(sample.unchanged, 7u);
  EXPECT_EQ(record::write(sample), R"({"count":5,"sha256":null,"unchanged":7,"items":[{"id":"x"}]})");
}

TEST(Record, WholeNumbersStayWithinTheirWidth) {
  // 4294967296 is 2^32, one more than a uint32_t holds. `5.0` and `1e0` are refused for how they
  // are written, though their value is whole.
  for (const std::string count : {"-1", "5.0", "1e0", "4294967296", "\"5\"", "null"}) {
    const auto read = record::read<Sample>(R"({"items":[],"count":)" + count + "}");
    ASSERT_FALSE(read.ok()) << count;
    EXPECT_EQ(read.error().kind, error::Kind::Serialization);
  }
  EXPECT_EQ(record::read<Sample>(R"({"count":1})").error().message, "missing field `items`");
}

struct Round {
  double radius = 0;
  static constexpr record::Tag tag = {"shape", "round"};
  static constexpr auto fields = record::fields(record::field("radius", &Round::radius));
};
struct Flat {
  static constexpr record::Tag tag = {"shape", "flat"};
  static constexpr auto fields = record::fields();
};
using Shape = std::variant<Flat, Round>;

TEST(Record, OneOfSeveralIsToldByItsTag) {
  EXPECT_EQ(record::write(Shape(Round{2.5})), R"({"shape":"round","radius":2.5})");
  EXPECT_EQ(record::write(Shape(Flat{})), R"({"shape":"flat"})");
  EXPECT_EQ(std::get<Round>(record::read<Shape>(R"({"radius":2.5,"shape":"round"})").value()).radius, 2.5);
  EXPECT_TRUE(std::holds_alternative<Flat>(record::read<Shape>(R"({"shape":"flat","radius":"?"})").value()));
  for (const char* wrong : {R"({"shape":"round"})", R"({"shape":"Flat"})", R"({"radius":1})", R"("flat")"})
    EXPECT_FALSE(record::read<Shape>(wrong).ok()) << wrong;
}

struct Framed {
  Inner inner;
  uint32_t width = 0;
  bool is_new = false;
  static constexpr auto fields =
      record::fields(record::flattened(&Framed::inner), record::field("width", &Framed::width),
                     record::left_out("new", &Framed::is_new));
};

// In a list the place alone names the member, in the order of `fields`. So `note` needs its null
// as a placeholder, and one value too few or too many is refused.
TEST(Record, MayComeAsAListOfItsValues) {
  const std::pair<const char*, const char*> same[] = {
      {R"([5,"ab",null,8,[["x"]]])", R"({"count":5,"sha256":"ab","unchanged":8,"items":[{"id":"x"}]})"},
      {R"([5,null,"yes",8,[]])", R"({"count":5,"sha256":null,"note":"yes","unchanged":8,"items":[]})"},
  };
  for (const auto& [list, object] : same)
    EXPECT_EQ(record::write(record::read<Sample>(list).value()), object);
  for (const char* wrong :
       {"[]", R"([5,"ab",null,8])", R"([5,"ab",null,8,[],1])", R"([null,"ab",null,8,[]])"})
    EXPECT_FALSE(record::read<Sample>(wrong).ok()) << wrong;

  EXPECT_EQ(record::write(record::read<Framed>(R"(["x",2,true])").value()),
            R"({"id":"x","width":2,"new":true})");
  // A left-out member at the end may be missing from the list.
  EXPECT_EQ(record::write(record::read<Framed>(R"(["x",2])").value()), R"({"id":"x","width":2})");
  // The members of a flattened record take their places in the outer list itself, so a nested list
  // is refused.
  EXPECT_FALSE(record::read<Framed>(R"([["x"],2])").ok());

  EXPECT_EQ(record::write(record::read<Shape>(R"(["round",2.5])").value()),
            R"({"shape":"round","radius":2.5})");
  EXPECT_TRUE(std::holds_alternative<Flat>(record::read<Shape>(R"(["flat"])").value()));
  for (const char* wrong : {"[]", "[2.5]", R"(["round"])", R"(["flat",1])"})
    EXPECT_FALSE(record::read<Shape>(wrong).ok()) << wrong;
}

}  // namespace
