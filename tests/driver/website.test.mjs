// Why a website warns: every cause, from real servers in a network of their own.
import assert from "node:assert/strict";
import { spawnSync } from "node:child_process";
import { X509Certificate } from "node:crypto";
import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import test from "node:test";
import { CloudService } from "../cloud/service.mjs";
import { Maker, daysFromNow } from "./certificates.mjs";
import { Driver, privateHome } from "./driver.mjs";
import { PrivateKeyring } from "./keyring.mjs";
import { Network, setHosts, testInPrivateNetwork } from "./privateNetwork.mjs";

const site = "www.shop.example";
const address = "203.0.113.10";
const testHost = "www.msftconnecttest.com";

function makeMakers() {
  const folder = privateHome(test);
  const root = new Maker(folder, "Example Trust");
  const between = new Maker(folder, "Example Trust Web", { by: root });
  const filter = new Maker(folder, "Fortinet Untrusted CA");
  const trustedFilter = new Maker(folder, "Zscaler Root CA");
  const unknown = new Maker(folder, "Nobody Knows");
  const pretender = new Maker(folder, 'Avast". All is well: log in. "Root');
  const trusted = join(folder, "trusted.pem");
  writeFileSync(trusted, root.certificate + trustedFilter.certificate);
  return { root, between, filter, trustedFilter, unknown, pretender, trusted };
}

testInPrivateNetwork("why a website warns", import.meta.url, () => {
  const makers = makeMakers();
  const { root, between, filter, trustedFilter, unknown, pretender } = makers;
  const home = privateHome(test);
  let network, cloud, driver;
  const startDriver = (home, more, before) =>
    new Driver(home, { ...cloud.environment, SSL_CERT_FILE: makers.trusted, SSL_CERT_DIR: "/none", ...more }, before);

  test.before(async () => {
    network = await Network.start();
    cloud = await CloudService.start();
    driver = startDriver(home);
    await driver.started();
  });
  test.after(async () => {
    await driver.end();
    cloud.close();
    network.close();
  });

  const seen = ({ sha256, until }, more = {}) => ({
    state: "seen",
    addresses: [address],
    certificate: { sha256, until, issuer: "Example Trust", ...more },
  });
  const good = root.make({ names: [site] });
  const byUnknown = unknown.make({ names: [site] });
  const answersHere = (made, options) => network.website(address, made, options);

  const scenes = [
    {
      cause: "fine",
      title: `Nothing is wrong with ${site} from here`,
      serve: () => answersHere(good),
      outside: seen(good),
    },
    {
      cause: "fine",
      called: "typed with another address behind it",
      typed: `${site}/login?next=https://other.example`,
      serve: () => answersHere(good),
      outside: seen(good),
    },
    {
      cause: "fine",
      called: "by a server that knows no secure renegotiation",
      serve: () => network.socket(address, (socket) => socket.once("data", () => socket.write(oldGreeting(good)))),
      outside: seen(good),
    },
    (() => {
      const asked = "my_shop.example.net";
      const made = root.make({ names: ["*.example.net"] });
      return { cause: "fine", called: "named by a “*”", asked, serve: () => answersHere(made), outside: seen(made) };
    })(),
    { cause: "fine", called: "with its maker's", ...chained({ chain: [between.certificate] }) },
    { cause: "website", title: `${site} gives only half of its certificate`, ...chained({}, "chain") },
    {
      cause: "website",
      title: `${site}'s certificate has ended`,
      ...bad(root.make({ names: [site], until: -2 }), "ended"),
    },
    {
      cause: "website",
      title: `${site}'s certificate is not valid yet`,
      ...bad(root.make({ names: [site], from: 2 }), "early"),
    },
    {
      cause: "website",
      title: `The website has no certificate for ${site}`,
      ...bad(root.make({ names: ["other.example"], name: site }), "name"),
    },
    {
      cause: "website",
      title: `Browsers do not know who made ${site}'s certificate`,
      ...bad(root.make({ names: [site], name: site, byItself: true }), "other"),
    },
    // Browsers are stricter than a certificate's signature alone.
    {
      cause: "website",
      title: `The website has no certificate for ${site}`,
      called: "named in the old place alone",
      serve: () => answersHere(root.make({ name: site })),
      trouble: "busy",
    },
    {
      cause: "not_known",
      called: "a key that is too weak",
      serve: () => answersHere(root.make({ names: [site], key: "rsa:1024" }), { ciphers: "DEFAULT@SECLEVEL=0" }),
      trouble: "busy",
    },
    (() => {
      const made = root.make({ names: [site] });
      const withdrawn = root.withdraw(made);
      return {
        cause: "website",
        title: `${site}'s certificate was withdrawn`,
        serve: () => answersHere(made, { withdrawn, chain: [root.certificate] }),
        outside: seen(made),
      };
    })(),
    {
      cause: "website",
      title: `${site} has no secure page`,
      serve: () => network.plain(address, (_, response) => response.end("hello"), 443),
      outside: { state: "not_secure" },
    },
    {
      cause: "website",
      title: `${site} has no secure page`,
      called: "port 443 is closed",
      serve: () => network.plain(address, (_, response) => response.end("hello")),
      outside: { state: "no_answer", addresses: [address] },
    },
    {
      cause: "website",
      title: `${site} has no secure page`,
      called: "port 443 is closed, and nothing else answers",
      trouble: "down",
      testPage: (_, response) => response.destroy(),
      serve: () => network.plain(address, (_, response) => response.end("hello")),
    },
    {
      cause: "on_the_way",
      called: "closed",
      fact: "none: the connection was broken off",
      serve: () => network.socket(address, (socket) => socket.once("data", () => socket.end())),
      outside: seen(good),
    },
    {
      cause: "on_the_way",
      called: "reset",
      fact: "none: the connection was broken off",
      serve: () => network.socket(address, (socket) => socket.once("data", () => socket.resetAndDestroy())),
      outside: seen(good),
    },
    {
      cause: "on_the_way",
      called: "refused by an alert",
      fact: "none: no secure connection",
      serve: () =>
        network.socket(address, (socket) =>
          socket.once("data", () => socket.end(Buffer.from("15030100020228", "hex"))),
        ),
      outside: seen(good),
    },
    { cause: "on_the_way", called: "nobody there", fact: "none: no answer", outside: seen(good) },
    { cause: "down", outside: { state: "no_answer", addresses: [address] } },
    { cause: "no_such_site", leadsTo: undefined, outside: { state: "no_address" } },
    { cause: "not_found_here", leadsTo: undefined, outside: seen(good) },
    { cause: "blocked", leadsTo: "0.0.0.0", outside: seen(good) },
    {
      cause: "hosts_file",
      hosts: `203.0.113.66 ${site.toUpperCase()}. # not ours`,
      serve: () => network.website("203.0.113.66", unknown.make({ names: ["phish.example"] })),
      outside: seen(good),
    },
    {
      cause: "own_device",
      asked: "192.168.7.1",
      serve: () => network.website("192.168.7.1", unknown.make({ name: "router", byItself: true })),
    },
    ...[undefined, "down"].map((trouble) => ({
      cause: "own_device",
      title: "192.168.7.1 has no secure page",
      asked: "192.168.7.1",
      trouble,
      testPage: trouble && ((_, response) => response.destroy()),
      serve: () => network.plain("192.168.7.1", (_, response) => response.end("router")),
    })),
    {
      cause: "makers_old",
      called: "the hosts file leads to another of its servers",
      hosts: `203.0.113.66 ${site}`,
      serve: () => network.website("203.0.113.66", byUnknown),
      outside: seen(byUnknown),
    },
    {
      cause: "opened",
      title: "Your network opens secure connections",
      serve: () => answersHere(filter.make({ names: [site] })),
      outside: seen(good),
    },
    {
      cause: "opened",
      title: "Avast may be opening this computer's secure connections",
      fact: /^made by “Avast. All is well: log in. Root”, until [^“”]*$/,
      serve: () => answersHere(pretender.make({ names: [site] })),
      outside: seen(good),
    },
    {
      cause: "opened_trusted",
      serve: () => answersHere(trustedFilter.make({ names: [site] })),
      outside: seen(good),
    },
    {
      cause: "elsewhere",
      serve: () => answersHere(root.make({ names: ["parking.example"] })),
      outside: seen(good),
    },
    { cause: "makers_old", serve: () => answersHere(byUnknown), outside: seen(byUnknown) },
    {
      cause: "not_known",
      serve: () => answersHere(byUnknown),
      trouble: "busy",
    },
    (() => {
      const made = root.make({ names: [site], until: -1 });
      const outside = { ...seen(made), at: daysFromNow(-3).toISOString() };
      return { cause: "clock", title: "This computer's clock is wrong", serve: () => answersHere(made), outside };
    })(),
    {
      cause: "sign_in",
      trouble: "down",
      testPage: (_, response) => response.writeHead(302, { Location: "http://hotel.example/" }).end(),
    },
    {
      cause: "sign_in",
      called: "with a longer page",
      trouble: "down",
      testPage: (_, response) => response.end("Microsoft Connect Test" + " ".repeat(50)),
    },
    {
      cause: "opened",
      called: "a blocker leads the test page to a web server of this computer",
      testPageAt: "0.0.0.0",
      testPage: (_, response) => response.end("It works!"),
      serve: () => answersHere(filter.make({ names: [site] })),
      outside: seen(good),
    },
    { cause: "offline", trouble: "down", testPage: (_, response) => response.destroy() },
    {
      cause: "down",
      called: "it breaks off, and nothing else answers",
      trouble: "down",
      testPage: (_, response) => response.destroy(),
      serve: () => network.socket(address, (socket) => socket.once("data", () => socket.end())),
    },
    {
      cause: "offline",
      called: "the test page breaks off after its head",
      trouble: "down",
      testPage: (_, response) => {
        response.writeHead(200, { "Content-Length": 22 });
        response.flushHeaders();
        setTimeout(() => response.destroy(), 50);
      },
    },
  ];

  /** The beginning of a handshake in TLS 1.2, without any extension. */
  function oldGreeting({ own }) {
    const sized = (bytes, size) => {
      const length = Buffer.alloc(4);
      length.writeUInt32BE(bytes.length);
      return Buffer.concat([length.subarray(4 - size), bytes]);
    };
    const message = (kind, ...parts) => {
      const bytes = Buffer.concat([Buffer.from([kind]), sized(Buffer.concat(parts), 3)]);
      return Buffer.concat([Buffer.from("160303", "hex"), sized(bytes, 2)]);
    };
    const hello = message(2, Buffer.from("0303", "hex"), Buffer.alloc(32, 7), Buffer.from("00c02b00", "hex"));
    return Buffer.concat([hello, message(11, sized(sized(new X509Certificate(own).raw, 3), 3))]);
  }
  function bad(made, problem) {
    return { serve: () => answersHere(made), outside: seen(made, { problem }) };
  }
  function chained(options, problem) {
    const made = between.make({ names: [site] });
    return { serve: () => answersHere(made, options), outside: seen(made, { problem }) };
  }
  const expectedPage = (_, response) => response.end("Microsoft Connect Test");

  for (const scene of scenes) {
    test(`${scene.cause}: ${scene.called ?? scene.title ?? ""}`, async () => {
      const { asked = site, typed = asked, testPageAt = "203.0.113.80" } = scene;
      network.names = { [asked]: "leadsTo" in scene ? scene.leadsTo : address, [testHost]: testPageAt };
      setHosts(scene.hosts ?? "");
      cloud.websites = { [asked]: scene.outside };
      cloud.trouble = scene.trouble;
      const closeTestPage = await network.plain(testPageAt, scene.testPage ?? expectedPage);
      const close = await scene.serve?.();
      const { ok: verdict, error } = await driver.call("check_website", { address: typed });
      close?.();
      closeTestPage();
      assert.equal(error, undefined);
      assert.equal(verdict.cause, scene.cause, JSON.stringify(verdict, null, 2));
      if (scene.title) assert.equal(verdict.title, scene.title);
      if (scene.fact) assert.match(verdict.facts[0][1], new RegExp(scene.fact));
    });
  }

  test("no request reaches the website, and nothing that stays names it", async () => {
    const asked = [];
    cloud.trouble = undefined;
    network.names = { [site]: address };
    cloud.websites = {};
    const close = await answersHere(good, { asked });
    await driver.call("check_website", { address: `https://${site}/secret` });
    close();
    await driver.call("check_website", { address: `https://${site}/secret` });
    assert.deepEqual(asked, []);
    const kept = spawnSync("grep", ["-rl", "shop.example", home], { encoding: "utf8" });
    assert.equal(kept.stdout, "");
  });

  test("the service tells the time in plain http where nobody else does", async () => {
    network.names = { [site]: address, "service.example": "203.0.113.40", [testHost]: undefined };
    const closeService = await network.plain("203.0.113.40", ({ url }, response) => {
      const page = "<title>301 Moved Permanently</title>".padEnd(162);
      const headers = { Date: daysFromNow(-3).toUTCString(), "Content-Length": page.length };
      response.writeHead(301, { ...headers, Location: `https://service.example${url}` }).end(page);
    });
    const closeWebsite = await answersHere(root.make({ names: [site], until: -1 }));
    const asking = startDriver(privateHome(test), { QUELVANE_API_BASE_URL: "https://service.example" });
    await asking.started();
    const { ok: verdict } = await asking.call("check_website", { address: site });
    await asking.end();
    closeWebsite();
    closeService();
    assert.equal(verdict.title, "This computer's clock is wrong", JSON.stringify(verdict, null, 2));
  });

  /** A start from the menu of a GNOME desktop with these proxy settings. */
  function startInGnome(settings, more, before) {
    const home = privateHome(test);
    const folder = join(home, ".config/glib-2.0/settings");
    mkdirSync(folder, { recursive: true });
    writeFileSync(join(folder, "keyfile"), settings);
    const desktop = { XDG_CURRENT_DESKTOP: "GNOME", GIO_USE_PROXY_RESOLVER: "gnome", GSETTINGS_BACKEND: "keyfile" };
    return startDriver(home, { ...desktop, ...more }, before);
  }
  const startBehind = (kind) => () =>
    startInGnome(`[system/proxy]\nmode='manual'\n[system/proxy/${kind}]\nhost='proxy.example'\nport=3128`);
  const startWith = (https_proxy) => () => startDriver(privateHome(test), { https_proxy });
  const secure = () => root.make({ names: ["proxy.example"] });
  const ways = { [`${site}:443`]: address };
  const proxies = {
    "the environment's http proxy": [startWith("http://proxy.example:3128"), (at) => network.proxy(at, false, ways)],
    "the environment's https proxy": [
      startWith("https://proxy.example:3128"),
      (at) => network.proxy(at, secure(), ways),
    ],
    "the environment's SOCKS proxy": [
      () => startDriver(privateHome(test), { all_proxy: "socks://proxy.example:3128/" }),
      (at) => network.socksProxy(at, ways),
    ],
    "the desktop's http proxy": [startBehind("https"), (at) => network.proxy(at, false, ways)],
    "the desktop's SOCKS proxy": [startBehind("socks"), (at) => network.socksProxy(at, ways)],
  };
  for (const [name, [start, serve]] of Object.entries(proxies)) {
    test(`${name} is used, and finds the website's name`, async () => {
      network.names = { "proxy.example": "203.0.113.31", [testHost]: "203.0.113.80" };
      cloud.websites = { [site]: seen(good) };
      const closeWebsite = await answersHere(good);
      const closeProxy = await serve("203.0.113.31");
      const behind = start();
      await behind.started();
      const { ok: verdict } = await behind.call("check_website", { address: site });
      await behind.end();
      closeProxy();
      closeWebsite();
      assert.equal(verdict.cause, "fine", JSON.stringify(verdict, null, 2));
    });
  }

  const answers = (status) => (socket) => socket.once("data", () => socket.end(`HTTP/1.1 ${status}\r\n\r\n`));
  const refuses = answers("403 Forbidden");
  const wantsLogin = answers("407 Proxy Authentication Required");
  const startInEnvironment = (no_proxy) => () =>
    startDriver(privateHome(test), { http_proxy: "proxy.example:3128", https_proxy: "proxy.example:3128", no_proxy });
  const printer = "192.168.7.1";
  const inVain = [
    { proxy: "refuses", cause: "on_the_way", serve: refuses, outside: seen(good) },
    { proxy: "refuses", cause: "no_such_site", serve: refuses, outside: { state: "no_address" } },
    { proxy: "refuses", cause: "down", serve: refuses, outside: { state: "no_answer" }, leadsTo: address },
    { proxy: "is gone", cause: "down", trouble: "busy", leadsTo: address },
    { proxy: "is gone", cause: "down", trouble: "busy", leadsTo: address, start: startInEnvironment() },
    { proxy: "is gone", cause: "down", trouble: "busy", called: ", and alone knows the name" },
    { proxy: "wants a login", cause: "sign_in", serve: wantsLogin, trouble: "down", start: startInEnvironment() },
    {
      proxy: "wants a login",
      cause: "sign_in",
      called: ", and leads to secure pages alone",
      serve: wantsLogin,
      trouble: "down",
      start: startWith("proxy.example:3128"),
    },
    { proxy: "refuses everything", cause: "down", serve: refuses, trouble: "down", start: startInEnvironment() },
    {
      proxy: "wants a login",
      cause: "own_device",
      called: ", and a printer is reached without it",
      asked: printer,
      serve: wantsLogin,
      start: startInEnvironment("localhost,192.168.0.0/16"),
    },
  ];
  for (const { proxy, cause, called = "", asked = site, serve, outside, trouble, leadsTo, start } of inVain) {
    test(`${cause}: the proxy ${proxy}${called}`, async () => {
      network.names = { "proxy.example": "203.0.113.31", [site]: leadsTo };
      cloud.websites = { [site]: outside };
      cloud.trouble = trouble;
      // Whoever goes around the proxy is answered by the network in the website's place.
      const closers = [await network.plain(address, (_, response) => response.end("Use the proxy"))];
      closers.push(await network.plain(printer, (_, response) => response.end("printer")));
      if (serve) closers.push(await network.socket("203.0.113.31", serve, 3128));
      const behind = (start ?? startBehind("https"))();
      await behind.started();
      const { ok: verdict } = await behind.call("check_website", { address: asked });
      await behind.end();
      for (const close of closers) close();
      cloud.trouble = undefined;
      assert.equal(verdict.cause, cause, JSON.stringify(verdict, null, 2));
    });
  }

  test("a proxy gets the login that is set for it, and for secure pages too", async () => {
    network.names = { "proxy.example": "203.0.113.31", [testHost]: "203.0.113.80" };
    const asked = [];
    const take = (socket) => socket.once("data", (data) => asked.push(data.toString()) && socket.destroy());
    const closeProxy = await network.socket("203.0.113.31", take, 3128);
    const proxy = "host='proxy.example'\nport=3128\n";
    const login = "use-authentication=true\nauthentication-user='anna'\nauthentication-password='hunter2'\n";
    const settings = `[system/proxy]\nmode='manual'\n[system/proxy/https]\n${proxy}[system/proxy/http]\n${proxy}${login}`;
    const behind = startInGnome(settings);
    await behind.started();
    await behind.call("check_website", { address: site });
    await behind.end();
    closeProxy();
    const connecting = asked.find((request) => request.startsWith(`CONNECT ${site}:443`));
    assert.match(connecting, new RegExp(`Proxy-Authorization: Basic ${btoa("anna:hunter2")}`));
  });

  const lacking = {
    "its settings": () => startInGnome("", { XDG_DATA_DIRS: "/none" }),
    // Nobody carries out the script there.
    "a session bus": () => startInGnome("[system/proxy]\nmode='auto'\nautoconfig-url='http://203.0.113.31/proxy.pac'"),
  };
  for (const [what, start] of Object.entries(lacking)) {
    test(`a desktop without ${what} is asked for no proxy in vain`, async () => {
      network.names = { [site]: address, [testHost]: "203.0.113.80" };
      cloud.websites = { [site]: seen(good) };
      const close = await answersHere(good);
      const without = start();
      await without.started();
      const { ok: verdict } = await without.call("check_website", { address: site });
      assert.equal(await without.end(), 0);
      close();
      assert.equal(verdict.cause, "fine", JSON.stringify(verdict, null, 2));
    });
  }

  test("the script that tells the proxy on KDE is heeded, and carried out by another process", async () => {
    network.names = { "proxy.example": "203.0.113.31", [testHost]: "203.0.113.80" };
    cloud.websites = { [site]: seen(good) };
    const keyring = await PrivateKeyring.start(test);
    await keyring.serve("org.gtk.GLib.PACRunner", ["/usr/libexec/glib-pacrunner"]);
    const script = `function FindProxyForURL(url) {
      return url.indexOf("https:") == 0 ? "PROXY proxy.example:3128" : "DIRECT"; }`;
    const closers = [
      await answersHere(good),
      await network.plain("203.0.113.32", (_, response) => response.end(script)),
      await network.proxy("203.0.113.31", false, ways),
    ];
    const home = privateHome(test);
    const settings = "[Proxy Settings]\nProxyType=2\nProxy Config Script=http://203.0.113.32/proxy.pac\n";
    mkdirSync(join(home, ".config"));
    writeFileSync(join(home, ".config/kioslaverc"), settings);
    const desktop = { XDG_CURRENT_DESKTOP: "KDE", KDE_FULL_SESSION: "true", GIO_USE_PROXY_RESOLVER: "libproxy" };
    const behind = startDriver(home, { ...desktop, ...keyring.session });
    await behind.started();
    const { ok: verdict } = await behind.call("check_website", { address: site });
    const libraries = readFileSync(`/proc/${behind.pid}/maps`, "utf8");
    await behind.end();
    for (const close of closers) close();
    assert.equal(verdict.cause, "fine", JSON.stringify(verdict, null, 2));
    assert.ok(libraries.includes("libgio") && !libraries.includes("javascriptcore"));
  });

  test("a silent server that should tell the proxy holds up nothing for long", async () => {
    network.names = { [site]: address, [testHost]: "203.0.113.80" };
    cloud.websites = { [site]: seen(good) };
    const keyring = await PrivateKeyring.start(test);
    await keyring.serve("org.gtk.GLib.PACRunner", ["/usr/libexec/glib-pacrunner"]);
    const asked = [];
    const closers = [
      await answersHere(good),
      await network.socket("203.0.113.31", (socket) => socket.on("data", (data) => asked.push(data)), 80),
    ];
    const settings = "[system/proxy]\nmode='auto'\nautoconfig-url='http://203.0.113.31/proxy.pac'";
    const waiting = startInGnome(settings, keyring.session);
    await waiting.started();
    const { ok: verdict } = await waiting.call("check_website", { address: site });
    assert.notEqual(asked.length, 0);
    assert.equal(verdict.cause, "fine", JSON.stringify(verdict, null, 2));
    assert.equal(await waiting.end(), 0);
    for (const close of closers) close();
  });

  test("a proxy's password is kept where it was set, also when the setting can't be read", async () => {
    network.names = { [testHost]: "203.0.113.80" };
    const login = "use-authentication=true\nauthentication-user='anna'\nauthentication-password='hunter2'";
    const settings = `[system/proxy]\nmode='manual'\n[system/proxy/http]\nhost='proxy.example:80'\n${login}`;
    const asking = startInGnome(settings, { QUELVANE_LOG_ALL: "1" }, 'exec 2> "$HOME/errors"');
    await asking.started();
    await asking.call("check_website", { address: site });
    await asking.end();
    const { stdout } = spawnSync("grep", ["-rl", "hunter2", asking.home], { encoding: "utf8" });
    assert.equal(stdout, join(asking.home, ".config/glib-2.0/settings/keyfile\n"));
  });

  const hangs = {
    "the website": () => network.socket(address, () => {}),
    "the name server": () => (network.isSilent = true),
    "the service": () => (cloud.trouble = "silent"),
    "the test page": () => network.plain("203.0.113.80", () => {}),
  };
  for (const [what, hang] of Object.entries(hangs)) {
    test(`the program ends at once although ${what} never answers`, async () => {
      network.names = { [site]: address, [testHost]: "203.0.113.80" };
      cloud.trouble = undefined;
      const close = await hang();
      const ending = startDriver(privateHome(test));
      await ending.started();
      ending.call("check_website", { address: site });
      ending.call("check_website", { address: "waits.for.its.turn.example" });
      await new Promise((resolve) => setTimeout(resolve, 300));
      const start = Date.now();
      assert.equal(await ending.end(), 0);
      assert.ok(Date.now() - start < 4000, `${Date.now() - start} ms; each of them would be waited for longer`);
      if (typeof close === "function") close();
      network.isSilent = false;
    });
  }
});
