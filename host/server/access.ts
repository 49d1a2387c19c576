import { createHash, randomBytes } from "node:crypto";
import { readFileSync } from "node:fs";
import type { IncomingMessage } from "node:http";
import { writeFileAtomically } from "../data/atomic-file.ts";
import { isSameSecret } from "../vault/same-secret.ts";

/** The longest that browsers keep a cookie. */
const cookieSeconds = 400 * 24 * 60 * 60;

/** A crash can throw a browser back to an earlier pass, which it got some starts ago. */
const mostPasses = 5;

/** Of each secret only its hash. A browser has one for each of its newest passes. */
interface Session {
  cookie: string;
  pass: string;
}

interface Entry {
  setCookie: string;
  pass: string;
}

/**
 * Lets in the browsers that have once opened the printed address, also after a restart.
 *
 * Each has two secrets. The cookie comes with every request, but browsers send it to all servers of this machine. The pass
 * is kept by the page itself, which no other port can read, and whoever wants to do something has to show it.
 */
export class Access {
  #key = newSecret();
  #isKeyUsed = false;
  readonly #sessionsFile: string;
  #sessions: Session[];

  constructor(sessionsFile: string) {
    this.#sessionsFile = sessionsFile;
    this.#sessions = readSessions(sessionsFile);
  }

  /** Part of the address that the owner opens; good for one browser. */
  get key(): string {
    return this.#key;
  }

  /** For one more browser, once the key has let one in. */
  renewUsedKey(): void {
    if (!this.#isKeyUsed) return;
    this.#key = newSecret();
    this.#isKeyUsed = false;
  }

  isAdmitted(request: IncomingMessage): boolean {
    return this.#sessionsOf(request).length > 0;
  }

  mayAct(request: IncomingMessage, pass: string): boolean {
    const digest = hash(pass);
    return this.#sessionsOf(request).some((session) => isSameSecret(session.pass, digest));
  }

  /** What to give the browser when the key is right, else null. */
  redeem(key: string, request: IncomingMessage): Entry | null {
    if (this.#isKeyUsed || !isSameSecret(key, this.#key)) return null;
    this.#isKeyUsed = true;
    const pass = newSecret();
    const known = this.#sessionsOf(request);
    const cookie = known.length > 0 ? cookieOf(request) : newSecret();
    const outdated = known.slice(0, Math.max(0, known.length + 1 - mostPasses));
    this.#sessions = [...this.#sessions.filter((session) => !outdated.includes(session)), { cookie: hash(cookie), pass: hash(pass) }];
    try {
      writeFileAtomically(this.#sessionsFile, this.#sessions.map((session) => `${session.cookie} ${session.pass}\n`).join(""), 0o600);
    } catch (error) {
      // On a full disk, the owner gets in all the same, until the studio ends.
      console.error("[DaraVor Host] The browser's access could not be saved.", error);
    }
    return { pass, setCookie: `${cookieName(request)}=${cookie}; Path=/; Max-Age=${cookieSeconds}; HttpOnly; SameSite=Strict` };
  }

  #sessionsOf(request: IncomingMessage): Session[] {
    const digest = hash(cookieOf(request));
    return this.#sessions.filter(({ cookie }) => isSameSecret(cookie, digest));
  }
}

function cookieOf(request: IncomingMessage): string {
  const start = `${cookieName(request)}=`;
  const cookies = request.headers.cookie?.split("; ") ?? [];
  return cookies.find((cookie) => cookie.startsWith(start))?.slice(start.length) ?? "";
}

/** Cookies are shared by all ports of a host name. */
function cookieName(request: IncomingMessage): string {
  return `daravor_session_${request.socket.localPort}`;
}

function newSecret(): string {
  return randomBytes(32).toString("base64url");
}

function hash(secret: string): string {
  return createHash("sha256").update(secret).digest("hex");
}

/** Browsers of an older studio have no pass yet: the printed address gives them one. */
function readSessions(path: string): Session[] {
  try {
    const lines = readFileSync(path, "utf8").split("\n").filter((line) => /^[0-9a-f]{64}(?: [0-9a-f]{64})?$/.test(line));
    return lines.map((line) => ({ cookie: line.slice(0, 64), pass: line.slice(65) }));
  } catch {
    return [];
  }
}
