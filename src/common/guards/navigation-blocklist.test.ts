/*
 * Checks which addresses checkNavigationBlocklist refuses and for what reason, which it lets pass
 * with null, and how the studio's port, set from outside, changes the answer.
 */
import { expect, it } from "vitest";
import { checkNavigationBlocklist } from "./navigation-blocklist.ts";
import { protectStudioPort } from "./studio-port.ts";

it.each([
  ["FILE:///etc/passwd", "local file://"],
  ["fi\tle:///etc/passwd", "local file://"],
  ["view-source:file:///etc/passwd", "view-source:"],
  ["javascript:alert(1)", "javascript:"],
  ["data:text/html,hi", "data:"],
  ["ftp://127.0.0.1/", "ftp:"],
  ["http://2852039166/", "integer/hex IP literal (2852039166)"],
  ["0x7f000001", "integer/hex IP literal (0x7f000001)"],
  ["http://user:x@127.1:3000/", "shorthand IP literal (127.1)"],
  ["http://192.168.01.08/", "shorthand IP literal (192.168.01.08)"],
  ["http://0x7f%2e1/", "IP literal"],
  ["http:\\\\169.254.169.254", "link-local endpoint (169.254.169.254)"],
  ["http:/169.254.169.254", "link-local endpoint"],
  ["http:169.254.169.254", "link-local endpoint"],
  ["http://shop.test@169.254.169.254./", "link-local endpoint"],
  ["http://[::ffff:169.254.169.254]/", "link-local endpoint (169.254.169.254)"],
  ["http://[fe80::1]/", "link-local endpoint (fe80::1)"],
  ["http://metadata.google.internal./", "link-local endpoint"],
  ["blob:http://169.254.169.254/1", "link-local endpoint"],
  ["http://localhost:9222/json", "daemon port (:9222)"],
  ["localhost:47821", "daemon port (:47821)"],
])("refuses %s", (address, reason) => {
  expect(checkNavigationBlocklist(address)).toContain(reason);
});

it.each([
  "", "  ", "shop.test", "https://shop.test:8443/?next=file:///x", "http://192.168.1.5:3000", "http://8.8.8.8./",
  "http://localhost:3000", "http://[::1]:3000", "http://1.2.shop.test/", "http://169.254.169.254@shop.test/",
  "about:blank", "blob:https://shop.test/2f1c", "vyra-app://bot_1/workspace-app.html",
])("lets %j pass", (address) => {
  expect(checkNavigationBlocklist(address)).toBeNull();
});

it("protects the studio where its owner has put it", () => {
  protectStudioPort("8080");
  // The studio's port is refused on loopback hosts only, so shop.test:8080 passes.
  expect(["http://127.0.0.1:8080/", "http://localhost:8080/x", "http://shop.test:8080/", "http://localhost:3000/"].map((url) => checkNavigationBlocklist(url) !== null))
    .toEqual([true, true, false, false]);
  protectStudioPort("80");
  // A parsed http address has an empty port when it is 80, so the check has to fill it in.
  expect(checkNavigationBlocklist("http://127.0.0.1/")).toContain("(:80)");
  protectStudioPort("");
});
