/*
 * Checks code_only(), which takes a file extension and the raw bytes of a script and gives back
 * its text as UTF-8 with the comments turned into spaces, or nothing at all. The cases are tables,
 * one or more per language, that run through expect_code(). Line breaks stay where they were, so
 * code keeps its line and column. Nothing is the expected answer for strings and comments left
 * open, for marks that could be read in two ways, and for scripts that read themselves or run text
 * as code.
 */
#include "engine/script_text.h"

#include <gtest/gtest.h>
#include <vector>

namespace {

using engine::script_text::code_only;

const std::optional<std::string> kNothing;

struct Case {
  // A std::string and no plain literal, because some scripts hold zero bytes, at which a literal
  // would be cut off.
  std::string script;
  // No value means that code_only() gives up on the script. That differs from an empty text, which
  // is the right answer for an empty script.
  std::optional<std::string> code;
};

void expect_code(std::string_view extension, const std::vector<Case>& cases) {
  for (const auto& [script, code] : cases) EXPECT_EQ(code_only(extension, script), code) << "from " << script;
}

TEST(ScriptText, Batch) {
  // The extension counts in upper case too. Blanks stand for characters, not bytes: " :: ü" has 5
  // characters in 6 bytes and becomes 5 spaces. A caret at the end of a comment carries it into
  // the next line, so after "rem a^" the line "rem b" is kept as it is. "rem a & b" is a comment
  // to its end, while "rem a&run" is left whole. %0 gives nothing in code, but in a comment it is
  // blanked like other text.
  expect_code("CMD", {
                         {"", ""},
                         {"@rem a\r\n :: ü\nREM\necho\n", "      \r\n     \n   \necho\n"},
                         {"remark\nrem.\nrem\tx", "remark\nrem.\n     "},
                         {"rem a^\nrem b\nrem c", "      \nrem b\n     "},
                         {"cd %~dp0 & echo %a", "cd %~dp0 & echo %a"},
                         {"rem &run\nrem a&run\nrem a & b", "rem &run\nrem a&run\n         "},
                         {"rem , & run\n(\n:: a\n:: b & run\n)", "rem , & run\n(\n    \n:: b & run\n)"},
                         {"set a=^&\nrem %a% run\n:: %a% run", "set a=^&\nrem %a% run\n:: %a% run"},
                         {"rem a\x1Arun", kNothing},
                         {"\xFF\xFE&cls\r\nrun", "\uFFFD\uFFFD&cls\r\nrun"},
                         {"\xEF\xBB\xBFrem a & run\nrem a", "\uFEFFrem a & run\n     "},
                         {"more %0", kNothing},
                         {"more %~f0", kNothing},
                         {"more %~nx0", kNothing},
                         {"more %dp0", kNothing},
                         {"rem a %0", "        "},
                         {std::string("rem\0", 4), kNothing},
                     });
}

TEST(ScriptText, VbScript) {
  // An underscore carries a statement on, so in "a = b + _" the "rem" of the next line is no
  // comment. At the end of a comment it carries nothing on, and the next "rem c" is blanked by
  // itself. Only the whole word Execute gives nothing: "execution" passes.
  expect_code("vbs", {
                         {"a = \"it's\" ' a 'comment'\r\nb", "a = \"it's\"              \r\nb"},
                         {" Rem x\nremark\nrem", "      \nremark\n   "},
                         {"a = b + _\nrem + c", "a = b + _\nrem + c"},
                         {"a ' b _\nrem c", "a      \n     "},
                         {"[a'b\"] = 1: run ' c", "[a'b\"] = 1: run    "},
                         {"x = execution", "x = execution"},
                         {"Execute x", kNothing},
                         {"' Execute x", "           "},
                     });
}

TEST(ScriptText, PowerShell) {
  // A # opens a comment only where a new word starts. After "=", a backtick or a closing bracket
  // of a variable the answer is nothing, as a wrong guess would hide the "run" behind it. Code
  // inside $( ) in a string has comments of its own, and the string goes on after the bracket. A
  // here-string ends only at a quote and @ that open a line, and curly quotes count as quotes.
  expect_code("ps1", {
                         {"a #c\nd;#e", "a   \nd;  "},
                         {"echo a=#b; run", kNothing},
                         {"$x=$a# '\n$y = ' # '; run", kNothing},
                         {"echo a` #b; run", kNothing},
                         {"echo a$(b)#c; run", kNothing},
                         {"echo ${a}#b; run", kNothing},
                         {"echo ${a`} #}; run", kNothing},
                         {"echo --% #b | run", kNothing},
                         {"<# a\nb #> c <#> #>", "    \n     c       "},
                         {"c <#> d", kNothing},
                         {"'it''s # a' # b", "'it''s # a'    "},
                         {"\"a`\" # $(b # c\n) # d\" # e", "\"a`\" # $(b    \n) # d\"    "},
                         {"\"a $((1) # b\n)\"", "\"a $((1)    \n)\""},
                         {"@'\n# it's\n'@ # a", "@'\n# it's\n'@    "},
                         {"@\"  \n \"@ \"\n\"@ # a", "@\"  \n \"@ \"\n\"@    "},
                         {"@' # a' #b", "@' # a'   "},
                         {"\u2018 # a\u2019 # b", "\u2018 # a\u2019    "},
                         {"${a #b} = \"${'}\" # c", "${a #b} = \"${'}\"    "},
                         {"${a", kNothing},
                         {"echo $${ ' } # '; run }", "echo $${ ' } # '; run }"},
                         {"\"$$(#\"; run # b", "\"$$(#\"; run    "},
                         {"echo a@'\nb' c\n'@ # '; run", kNothing},
                         {"a`\u2018\u00A0# \u00FC", "a`\u2018\u00A0   "},
                         {") # a", ")    "},
                         {"\"a", kNothing},
                         {"\"$(a", kNothing},
                         {"@'\na", kNothing},
                         {"a | IEX", kNothing},
                         {"a | my-iex # iex", "a | my-iex      "},
                         {"$MyInvocation.Line", kNothing},
                     });
}

TEST(ScriptText, JavaScript) {
  expect_code("js", {
                        {"a // b\nc /* d\ne */ f", "a     \nc     \n     f"},
                        {"'// a' + \"/* \\\" b\" // c", "'// a' + \"/* \\\" b\"     "},
                        {"a / b / c // d", "a / b / c     "},
                        {"return /[/'*]\\/'/ // a", "return /[/'*]\\/'/     "},
                        {"(/'/) / 2 // a", "(/'/) / 2     "},
                        {"f(a) / 2 // '", "f(a) / 2     "},
                        {"if (f(a)) /[/*]/.test(b); run() // c", "if (f(a)) /[/*]/.test(b); run()     "},
                        {"else return /[/*]/.test(b); run() /**/", "else return /[/*]/.test(b); run()     "},
                        {"a`${/[/*]/.test(b)}`; run() /**/", "a`${/[/*]/.test(b)}`; run()     "},
                        {"x = {} /[/*]/ 2; run() /**/", kNothing},
                        {"++/[/*]/.a; run() /**/", kNothing},
                        {"a.if(b) / 2", kNothing},
                        {"a.in / 2", kNothing},
                        {"1. /[/*]/ 2", kNothing},
                        {"await /[/*]/ 2", kNothing},
                        {"\\u0061 / 2", kNothing},
                        {"a\uFEFF/1;'/'; '//'; run()", kNothing},
                        {"a\u0301/1;'/'; '//'; run()", kNothing},
                        {"/'/", "/'/"},
                        {"`// a ${b /* c */ + {}} // d` // e", "`// a ${b         + {}} // d`     "},
                        {"`\\`` / 2 // '", "`\\`` / 2     "},
                        {"'a\n'", kNothing},
                        {"'a\\\n' // b", "'a\\\n'     "},
                        {"= /a", kNothing},
                        {"/* a", kNothing},
                        {"`a", kNothing},
                        {"`${a", kNothing},
                        {"'\\", kNothing},
                        {"`\\", kNothing},
                        {"eval(a)", kNothing},
                        {"$eval(a) // eval", "$eval(a)        "},
                        {"new Function(a)", kNothing},
                        {"/*@CC_ON run() @*/", kNothing},
                        {"<!-- /*\nrun() // */", kNothing},
                    });
}

TEST(ScriptText, ReadsEveryEncodingOfScripts) {
  using namespace std::string_literals;
  // The s suffix keeps the bytes behind a \0. UTF-16 is read in both byte orders with a mark, and
  // here also without one. The bytes 42 01 are U+0142 in little-endian order, and the odd byte
  // left at the end is dropped. Half a surrogate pair or a byte that is no UTF-8 becomes one
  // U+FFFD.
  expect_code("vbs", {
                         {"\xEF\xBB\xBFrem a", "     "},
                         {"\xFF\xFEr\0e\0m\0\n\0\x42\x01\0"s, "   \n\u0142"},
                         {"\xFE\xFF\0r\0e\0m\0\n\xD8\0"s, "   \n\uFFFD"},
                         {"r\0e\0m\0\n\0a\0"s, "   \na"},
                         {"'"s + std::string(600, '\0') + "\nrun"s, kNothing},
                         {"rem \xFF\na\xFF", "     \na\uFFFD"},
                     });
  // A lone carriage return or U+2028 may or may not end a line, and with it a comment, so these
  // four languages give nothing for them.
  for (const std::string_view known : {"bat", "ps1", "vbs", "js"}) {
    EXPECT_EQ(code_only(known, "a\rb\n"), kNothing) << "where " << known << " ends its comments";
    EXPECT_EQ(code_only(known, "a\u2028b"), kNothing);
  }
  // "rem a" would be a comment in a batch file, but an extension outside the known ones gives
  // nothing whatever the text is.
  for (const std::string_view other : {"", "sh", "hta", "txt"})
    EXPECT_EQ(code_only(other, "rem a"), kNothing);
}

}  // namespace
