// People, their sign-ins, and the web console's page that a browser sign-in goes through.
import { randomBytes } from "node:crypto";

const refused = { status: 401, json: { message: "Unauthenticated." } };

/** One pixel. */
const picture = Buffer.from(
  "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNkYPj/HwADBwIAMCbHYQAAAABJRU5ErkJggg==",
  "base64",
);

export function addAccounts(cloud) {
  cloud.accounts = [
    { id: 7, name: "Anna Example", email: "anna@example.org", password: "correct horse", two_factor_enabled: true },
  ];
  /** Tokens that open something, with their accounts. */
  cloud.sessions = new Map();
  cloud.signIn = (account) => {
    const token = `${cloud.sessions.size + 1}|${randomBytes(20).toString("hex")}`;
    cloud.sessions.set(token, account);
    return token;
  };
  cloud.accountOf = (authorization = "") => cloud.sessions.get(authorization.replace(/^Bearer /, ""));

  cloud.answer("POST /api/v1/auth/login", ({ body }) => {
    const account = cloud.accounts.find(({ email, password }) => email === body.email && password === body.password);
    if (!account) return { status: 401, json: { message: "These credentials do not match our records." } };
    const { id, name, email } = account;
    return { json: { token: cloud.signIn(account), user: { id, name, email } } };
  });
  cloud.answer("POST /api/v1/auth/login-log", ({ account }) => (account ? { status: 204 } : refused));
  cloud.answer("DELETE /api/v1/desktop/session", ({ account, headers }) => {
    cloud.sessions.delete(headers.authorization?.replace(/^Bearer /, ""));
    return account ? { status: 204 } : refused;
  });
  cloud.answer("GET /api/v1/user/profile", ({ account }) => {
    return account ? { json: { data: { two_factor_enabled: account.two_factor_enabled } } } : refused;
  });

  // The first account signs in without being asked, and the browser goes back to the program.
  cloud.answer("GET /desktop/auth", ({ query }) => {
    const [account] = cloud.accounts;
    const back = new URL(`http://127.0.0.1:${Number(query.port)}/callback`);
    back.search = new URLSearchParams({
      state: query.state,
      token: cloud.signIn(account),
      name: account.name,
      email: account.email,
      avatar: `${cloud.secureUrl}/pictures/${account.id}.png`,
      user_id: account.id,
      provider: "email",
    });
    return { status: 302, headers: { Location: back.href } };
  });
  cloud.answer("GET /account", () => ({ text: "Here people manage their account.\n" }));
  cloud.answer("GET /pictures/*", () => ({ text: picture, headers: { "Content-Type": "image/png" } }));
}
