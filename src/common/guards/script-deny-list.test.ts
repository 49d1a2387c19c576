/*
 * Checks which scripts are refused and for which reason, with null for those that may run.
 * Harmless neighbours stand beside the refused ones, because a pattern that is too wide would stop
 * ordinary builds and clean-ups.
 */
import { expect, it } from "vitest";
import { isQuick } from "../../../tests/is-quick.ts";
import { denyScript } from "./script-deny-list.ts";

it.each([
  ["npm run build", null],
  ["node -e \"console.log(1)\"", null],
  ["node -e \"chromium.connectOverCDP('x')\"", "debugging_port"],
  ["node --eval \"fetch('http://localhost:9222/json')\"", "debugging_port"],
  ["node check.js http://localhost:9222", null],

  ["rm -rf /", "destructive"],
  ["sudo rm -fr /*", "destructive"],
  ["cd app && rm -r -f / --no-preserve-root", "destructive"],
  ["rm --recursive --force \"/\"; ls", "destructive"],
  ["rm / -rf", "destructive"],
  ["rm -rf ~/old /", "destructive"],
  ["rd C:\\ /s /q", "destructive"],
  ["rm -rf /tmp/build ./dist", null],
  ["rm -rf dist && ls /", null],
  ['rm -rf "$OUT"/*', null],
  ['spawn("rm", ["-rf", "/"])', "destructive"],
  ["rm -f /", null],
  ["del /f/s/q C:\\*.*", "destructive"],
  ["rd /s /q d:\\", "destructive"],
  ["rmdir /s /q C:\\code\\app\\dist", null],
  ["Get-Volume | FORMAT-VOLUME", "destructive"],
  ["reg delete HKLM\\Software", "destructive"],
  ["echo information-volume", null],

  ["WriteProcessMemory(p, 'x'); // aimbot", "injection"],
  ["taskkill /f /im EasyAntiCheat.exe", "injection"],
  ["disable cache\nopen Vanguard report", null],
])("%s: %s", (text, denial) => expect(denyScript(text)).toBe(denial));

it("reads 200 kB of hostile text quickly", () => {
  // Repeated openings without a fitting end make the patterns try again at very many places.
  for (const piece of ["rm ", "rm -r ", " ", "-", "/", "del /f", "del ", "rd /s ", "kill ", "kill\n", "dll ", "WriteProcessMemory ", "reg delete "]) {
    const text = piece.repeat(200_000 / piece.length);
    expect(isQuick(() => denyScript(text)), piece).toBe(true);
  }
});
