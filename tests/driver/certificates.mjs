// Certificates for websites of a test, good and bad ones.
import { execFileSync } from "node:child_process";
import { X509Certificate } from "node:crypto";
import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";

const day = 24 * 3600e3;
export const daysFromNow = (days) => new Date(Date.now() + days * day);
const written = (date) => date.toISOString().replace(/[-:T]|\.\d+/g, "");

const config = `
[ca]
default_ca = maker
[maker]
database = index.txt
new_certs_dir = .
rand_serial = yes
default_md = sha256
policy = any
copy_extensions = copy
unique_subject = no
[any]
organizationName = optional
commonName = optional
`;

/** Makes certificates, and says which were withdrawn. One made by another maker signs in its name. */
export class Maker {
  #folder;

  constructor(parent, name, { by, ...validity } = {}) {
    this.#folder = join(parent, name.replace(/\W/g, "-"));
    mkdirSync(this.#folder);
    writeFileSync(join(this.#folder, "maker.cnf"), config);
    writeFileSync(join(this.#folder, "index.txt"), "");
    const made = (by ?? this).make({ organisation: name, name, isMaker: true, ...validity, byItself: !by });
    this.name = name;
    this.certificate = made.own;
    writeFileSync(join(this.#folder, "maker.pem"), made.own);
    writeFileSync(join(this.#folder, "maker.key"), made.key);
  }

  #run(...args) {
    return execFileSync("openssl", args, { cwd: this.#folder, stdio: ["ignore", "pipe", "pipe"] });
  }

  /** {key, own, sha256, until}: a certificate for `names`, good from 30 days ago to in 60 days. */
  make({ names = [], name, organisation, from = -30, until = 60, byItself, isMaker, key = "ec" }) {
    const subject = (organisation ? `/O=${organisation}` : "") + (name ? `/CN=${name}` : "") || "/";
    const kind = key === "ec" ? ["ec", "-pkeyopt", "ec_paramgen_curve:prime256v1"] : [key];
    const extensions = names.map((each) => (/^[\d.]+$/.test(each) ? `IP:${each}` : `DNS:${each}`)).join();
    const added = [
      ...(extensions ? ["-addext", `subjectAltName=${extensions}`] : []),
      ...(isMaker ? ["-addext", "basicConstraints=critical,CA:TRUE"] : []),
    ];
    this.#run(
      "req",
      "-new",
      "-newkey",
      ...kind,
      "-nodes",
      "-subj",
      subject,
      ...added,
      "-keyout",
      "new.key",
      "-out",
      "new.csr",
    );
    const dates = ["-startdate", written(daysFromNow(from)), "-enddate", written(daysFromNow(until))];
    const signer = byItself ? ["-selfsign", "-keyfile", "new.key"] : ["-cert", "maker.pem", "-keyfile", "maker.key"];
    this.#run(
      "ca",
      "-batch",
      "-notext",
      "-config",
      "maker.cnf",
      ...signer,
      ...dates,
      "-in",
      "new.csr",
      "-out",
      "new.pem",
    );
    const own = readFileSync(join(this.#folder, "new.pem"), "utf8");
    const { fingerprint256, validTo } = new X509Certificate(own);
    return {
      key: readFileSync(join(this.#folder, "new.key"), "utf8"),
      own,
      sha256: fingerprint256.replaceAll(":", "").toLowerCase(),
      until: new Date(validTo).toISOString(),
    };
  }

  /** Withdraws a certificate, and gives the signed statement that a server hands on. */
  withdraw({ own }) {
    writeFileSync(join(this.#folder, "bad.pem"), own);
    this.#run("ca", "-config", "maker.cnf", "-cert", "maker.pem", "-keyfile", "maker.key", "-revoke", "bad.pem");
    this.#run("ocsp", "-issuer", "maker.pem", "-cert", "bad.pem", "-reqout", "asked.der");
    const signer = ["-CA", "maker.pem", "-rsigner", "maker.pem", "-rkey", "maker.key"];
    this.#run("ocsp", "-index", "index.txt", ...signer, "-reqin", "asked.der", "-respout", "said.der");
    return readFileSync(join(this.#folder, "said.der"));
  }
}
