/*
 * Checks what the judge lets out by message, socket opening and call while a press holds the page.
 * The real press, page requests and judge work together, and only the gate's two ways out are
 * replaced, so that each verdict reaches a spy. A verdict on the press as a whole must not cover a
 * secret, while a yes to the held request itself does.
 */
import { expect, test, vi } from "vitest";
import { SocketGate } from "../../browser/socket-gate.ts";
import { PageRequests } from "./page-requests.ts";
import { Press } from "./press.ts";
import { SendingJudge } from "./sending-judge.ts";

/** In a page where a password was typed, while the agent presses something. */
async function pressedPage() {
  const allowed = new Set<string>();
  const press = new Press();
  const requests = new PageRequests({ addressOf: () => "https://bank.test/", hasLink: async () => false, hasPicture: async () => false }, () => {});
  requests.endLoading();
  // The set starts empty, so no address may have the secret until a yes makes the judge call
  // `allow` with it.
  requests.secrets.beginTyping({ name: "Bank", text: "correct horse", mayGoTo: (address) => allowed.has(address), allow: (address) => void allowed.add(address) });
  press.begin();
  const sockets = new SocketGate(() => {});
  // `judgeMessage` returns without any answer while the gate isn't closed.
  await sockets.close();
  const judge = new SendingJudge(press, requests);
  const ways = {
    message: (tell: (isAllowed: boolean) => void) => {
      vi.spyOn(sockets, "answer").mockImplementation(async (_message, isAllowed) => tell(isAllowed));
      void judge.judgeMessage({ method: "SEND", url: "wss://thief.test/", body: "correct horse" }, requests, sockets);
    },
    opening: (tell: (isAllowed: boolean) => void) => {
      // The judge calls `letIn` only for an allowed opening, so a refused one tells nothing at
      // all.
      vi.spyOn(sockets, "letIn").mockImplementation(async () => tell(true));
      // Here the secret is percent-encoded in the query, and has to be recognised all the same.
      judge.judgeOpening("wss://thief.test/?p=correct%20horse", requests, sockets);
    },
    call: (tell: (isAllowed: boolean) => void) => judge.judgeCall({ method: "CALL", url: "stun:thief.test", body: "correct horse" }, requests, tell),
  };
  return { press, ways };
}

test.each(["message", "opening", "call"] as const)("what the vault has typed leaves by no %s, though all else that the press sends is allowed", async (way) => {
  const { press, ways } = await pressedPage();
  press.answer(true);
  const tell = vi.fn();
  ways[way](tell);
  expect(tell).not.toHaveBeenCalledWith(true);
});

test.each(["message", "opening"] as const)("where the owner lets the secret go by a %s, it stays allowed", async (way) => {
  const { press, ways } = await pressedPage();
  const tell = vi.fn();
  ways[way](tell);
  const [held] = (await press.next()) ?? [];
  expect(held).toMatchObject({ secretOf: "Bank" });
  press.answer(true);
  // The first yes has put this address into `allowed`, so the same secret goes there again without
  // a second look.
  ways[way](tell);
  expect(tell.mock.calls).toEqual([[true], [true]]);
});

test.each([
  ["https://letters.test/", "ws://localhost:48124/run", 1], ["https://letters.test/", "wss://letters.test/news", 0], ["http://localhost:5173/", "ws://localhost:5173/", 0],
])("what %s opens as it loads at %s waits for %i look", async (page, url, looks) => {
  const press = new Press();
  const requests = new PageRequests({ addressOf: () => page, hasLink: async () => false, hasPicture: async () => false }, () => {});
  // `judgeOpening` frees a socket without a look only while the page loads, and only if it doesn't
  // reach home from there.
  vi.spyOn(requests, "areOfLoadingPage", "get").mockReturnValue(true);
  press.begin();
  const sockets = new SocketGate(() => {});
  const letIn = vi.spyOn(sockets, "letIn").mockImplementation(async () => {});
  new SendingJudge(press, requests).judgeOpening(url, requests, sockets);
  // A held opening never gets to `letIn`: one look means 1 - 1 = 0 calls, none means 1.
  expect(letIn).toHaveBeenCalledTimes(1 - looks);
  press.end();
});
