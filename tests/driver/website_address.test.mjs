// The address that somebody types for the website check.
import assert from "node:assert/strict";
import test from "node:test";
import { Driver, privateHome } from "./driver.mjs";

test("website addresses are read as browsers read them", async (t) => {
  const driver = await Driver.start(privateHome(t));
  const starts = ["", "http://", "https://", "HTTPS:\\\\", "https:///", "ftp://", "https://a:b@c@", "https://@"];
  const hosts = [
    ...["example.org", "EXAMPLE.org.", "münchen.example", "faß.example", "例え.テスト", "xn--mnchen-3ya.example"],
    ...["xn--a", "xn--", "a_b.example", "-a.example", "a..b", ".", "..", "a b.example", "a%20b", "%65xample.org"],
    ...[
      "%E4%BE%8B.example",
      "%ff.example",
      "%zz",
      "ex%00.org",
      "a<b",
      "a|b",
      "a^b",
      "ab\u00ADcd.example",
      "ａ.example",
    ],
    ...[
      "127.0.0.1",
      "127.1",
      "0x7f.1",
      "0x7F000001",
      "017700000001",
      "2130706433",
      "4294967296",
      "1.2.3.4.5",
      "1.2.3.256",
    ],
    ...[
      "256.1.1.1",
      "1.2.3.4.",
      "1.2.3.08",
      "0x",
      "1.0x",
      "1.2.3.a",
      "a.1",
      "a.0x1",
      "1..2",
      "０１.2.3.4",
      "。.example",
    ],
    ...[
      "[::1]",
      "[2001:DB8:0:0:1:0:0:1]",
      "[::ffff:1.2.3.4]",
      "[1::2:3:4:5:6:7:8]",
      "[1:2:3:4:5:6:7::]",
      "[::1",
      "::1",
    ],
    ...["[::01.2.3.4]", "[fe80::1%25eth0]", "[1.2.3.4]", "[]", "[::1]x", "אב1.example", "a\u200Db.example"],
    ...[
      `${"a".repeat(63)}.example`,
      "example.org\u3002",
      "☃.example",
      "-.example",
      "a-.example",
      "ab--cd.example",
      "1.example",
    ],
  ];
  const ends = [
    "",
    "/path?a=b#c",
    "/path?next=http://a.example",
    "\\path",
    "?q",
    "#f",
    ":8443",
    ":",
    ":443",
    ":80/",
    ":65535",
    ":65536",
    ":0080",
    ":x",
    ": 1",
  ];
  const asBrowsersDo = (address) => {
    const text = address.trim();
    try {
      const url = new URL(/^[^/?#]*:\/\//.test(text) ? text : `https://${text}`);
      if (!/^https?:$/.test(url.protocol)) return undefined;
      const host = url.hostname.replace(/\.+$/, "");
      const labels = host.split(".");
      const isName = labels.every((label) => /^(?!-)[a-z0-9_-]{1,63}(?<!-)$/.test(label)) && host.length <= 253;
      const isAddress = host.startsWith("[") || /^[\d.]+$/.test(host);
      return isName || isAddress ? { host, port: Number(url.port) || 443 } : undefined;
    } catch {
      return undefined;
    }
  };
  let count = 0;
  for (const start of starts) {
    for (const [at, host] of hosts.entries()) {
      const address = start + host + ends[(at + starts.indexOf(start)) % ends.length];
      if (!address.trim()) continue;
      const { ok } = await driver.call("read_site_address", { address });
      assert.deepEqual(ok, asBrowsersDo(address), JSON.stringify(address));
      ++count;
    }
  }
  assert.ok(count > 500);
});
