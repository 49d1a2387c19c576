import { createHash, randomBytes, timingSafeEqual } from "node:crypto";
import { appendFileSync, readFileSync } from "node:fs";
import type { IncomingMessage } from "node:http";

/** The longest that browsers keep a cookie. */
const cookieSeconds = 400 * 24 * 60 * 60;

/** Lets in the browsers that have once opened the printed address, also after a restart. */
export class Access {
  /** Part of the printed address; good for one browser. */
  readonly key = randomBytes(32).toString("base64url");
  #isKeyUsed = false;
  readonly #sessionsFile: string;
  readonly #sessions: Buffer[];

  /** The file holds one hash a line, never a secret itself. */
  constructor(sessionsFile: string) {
    this.#sessionsFile = sessionsFile;
    this.#sessions = readLines(sessionsFile).map((line) => Buffer.from(line, "hex"));
  }

  isAdmitted(request: IncomingMessage): boolean {
    return this.#findSession(request) !== null;
  }

  /** Answers the cookie to set when the key is right, else null. */
  redeem(key: string, request: IncomingMessage): string | null {
    if (this.#isKeyUsed || !timingSafeEqual(hash(key), hash(this.key))) return null;
    this.#isKeyUsed = true;
    const session = this.#findSession(request) ?? this.#addSession();
    return `${cookieName(request)}=${session}; Path=/; Max-Age=${cookieSeconds}; HttpOnly; SameSite=Strict`;
  }

  #findSession(request: IncomingMessage): string | null {
    const start = `${cookieName(request)}=`;
    const cookies = request.headers.cookie?.split("; ") ?? [];
    const secret = cookies.find((cookie) => cookie.startsWith(start))?.slice(start.length);
    if (!secret) return null;
    const digest = hash(secret);
    return this.#sessions.some((known) => timingSafeEqual(known, digest)) ? secret : null;
  }

  #addSession(): string {
    const secret = randomBytes(32).toString("base64url");
    const digest = hash(secret);
    appendFileSync(this.#sessionsFile, `${digest.toString("hex")}\n`, { mode: 0o600 });
    this.#sessions.push(digest);
    return secret;
  }
}

/** Cookies are shared by all ports of a host name. */
function cookieName(request: IncomingMessage): string {
  return `daravor_session_${request.socket.localPort}`;
}

function hash(secret: string): Buffer {
  return createHash("sha256").update(secret).digest();
}

function readLines(path: string): string[] {
  try {
    return readFileSync(path, "utf8").split("\n").filter((line) => /^[0-9a-f]{64}$/.test(line));
  } catch {
    return [];
  }
}
