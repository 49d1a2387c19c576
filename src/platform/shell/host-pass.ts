import { hostPassHeader, hostPassMark, passPath } from "#common/operations/host-socket.ts";
import { pause } from "#common/pause.ts";
import { keyValueStore } from "../storage/key-value-store.ts";

const key = "daravor_host_pass";
const askAgainMs = 500;

/**
 * Proves to the host that the studio's own page talks to it: the cookie goes to every server of this machine. "" in a
 * browser that has never opened the printed address.
 */
export function hostPass(): string {
  return keyValueStore.read(key) ?? "";
}

/** Keeps the pass that the printed address has led to. */
export async function takeHostPass(): Promise<void> {
  if (!location.hash.startsWith(hostPassMark)) return;
  const pass = location.hash.slice(hostPassMark.length);
  history.replaceState(history.state, "", location.pathname + location.search);
  // Any page can link here with a pass of its own making, and the good one would be gone.
  if (await isGood(pass)) keyValueStore.write(key, pass);
}

/** The host may just be starting anew, and the printed address works only once. */
async function isGood(pass: string): Promise<boolean> {
  for (;;) {
    const answer = await fetch(passPath, { headers: { [hostPassHeader]: pass } }).catch(() => null);
    if (answer) return answer.ok;
    await pause(askAgainMs);
  }
}
