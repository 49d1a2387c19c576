/*
 * Checks the bug packet from both ends: how buildFlightRecorderBugPacket words, counts and cuts
 * what it is given, and how faultsIn turns a page's raw records into the faults that go into it.
 * The expected texts are exact, so a changed heading or bound in the builder shows up here.
 */
import { expect, it } from "vitest";
import { buildFlightRecorderBugPacket, type FlightRecorderFault } from "./build-bug-packet.ts";
import { faultsIn } from "./record-page.ts";

/**
 * After "sk-" this makes a text that the packet must give back as [REDACTED_KEY].
 */
const letters = "abcdefghijklmnopqrstuvwxyz0123456789";

it("says so when nothing was recorded", () => {
  expect(buildFlightRecorderBugPacket({ title: "", capturedAt: 0, domExcerpt: "  \n", recentDomActions: [] })).toEqual({
    markdown: [
      "## Flight Recorder Bug Packet", "- **Captured:** 1970-01-01T00:00:00.000Z", "- **Route:** `about:blank` — Untitled Page",
      "- **Fault Summary:** 0 HTTP/Network fault(s) · 0 Console/Runtime error(s)", "",
      "_No HTTP >= 400, CORS, console.error, or uncaught exceptions recorded on this tab._",
    ].join("\n"),
    httpFaultCount: 0, consoleFaultCount: 0, totalFaultCount: 0,
  });
});

it("lists the latest of what was recorded, each in its bounds", () => {
  // Each address and error text is longer or more telling than the packet may show: the key must
  // go, and 200 letters must shrink to 160.
  const http = Array.from({ length: 40 }, (_, index): FlightRecorderFault => ({ kind: "http_error", statusCode: 500, url: `/a${index}?key=s3`, errorText: "e".repeat(200) }));
  const others: FlightRecorderFault[] = [
    { kind: "network_error", method: "POST", url: "/b", errorText: "net::ERR_FAILED" },
    { kind: "runtime_exception", errorText: `No ${"sk-"}${letters}`, stackTrace: "one\r\ntwo\nthree\nfour" },
    { kind: "warning" as "console_error" },
  ];
  // 27 + 40 + 3 make 70 faults, of which the last 50 stay. The 20 that fall away are all console
  // errors, so 7 of those remain.
  const packet = buildFlightRecorderBugPacket({
    faults: [...Array.from({ length: 27 }, () => ({ kind: "console_error" }) as const), ...http, ...others],
    laneName: "Shop", dhash: "ff00", recentDomActions: Array.from({ length: 12 }, (_, index) => `click ${index}`), domExcerpt: ` ${"x".repeat(2000)}`,
  });
  // 40 HTTP errors and one network error make 41; 7 console errors and one exception make 8. The
  // "warning" is in neither group but still counts in the total of 50.
  expect(packet).toMatchObject({ httpFaultCount: 41, consoleFaultCount: 8, totalFaultCount: 50 });
  const lines = packet.markdown.split("\n");
  expect(lines.slice(3, 6)).toEqual(["- **Browser Lane:** Shop", "- **Visual dHash:** `ff00`", "- **Fault Summary:** 41 HTTP/Network fault(s) · 8 Console/Runtime error(s)"]);
  // Only request lines start with a dash and a backtick, so this counts the listed requests: 15 of
  // the 41.
  expect(lines.filter((line) => line.startsWith("- `"))).toHaveLength(15);
  expect(lines).toEqual(expect.arrayContaining([
    "### Failed Network & HTTP >= 400 Requests (41)", `- \`HTTP 500\` \`GET\` \`/a39?key=[REDACTED]\` — ${"e".repeat(160)}`, "- `NET_ERR` `POST` `/b` — net::ERR_FAILED",
    "- **runtime_exception:** No [REDACTED_KEY]", "  - Stack: `one | two | three`", "### Last 10 DOM Actions", "- click 2",
  ]));
  // Of click 0 to click 11 the last ten stay, so click 2 is the first one listed.
  expect(lines).not.toContain("- click 1");
  expect(lines.slice(-3)).toEqual(["```text", "x".repeat(1200), "```"]);
});

it("takes from the page's records what went wrong", () => {
  const call = { method: "GET", url: "/a", durationMs: 1 };
  // The answered 200 and the "[warning]" line must leave no fault. Status 0 stands for a request
  // without an answer, and so becomes a network error.
  expect(faultsIn({
    networkCalls: [{ ...call, status: 200, ok: true, error: "" }, { ...call, status: 404, ok: false, error: "" }, { ...call, status: 0, ok: false, error: "CORS" }],
    consoleLogs: ["[warning] old", "[error] No tea"], exceptions: ["TypeError: x\n    at pay (cart.js:3)"],
  })).toEqual([
    { kind: "http_error", statusCode: 404, method: "GET", url: "/a", errorText: "" }, { kind: "network_error", method: "GET", url: "/a", errorText: "CORS" },
    { kind: "console_error", errorText: "No tea" }, { kind: "runtime_exception", errorText: "TypeError: x", stackTrace: "at pay (cart.js:3)" },
  ]);
});
