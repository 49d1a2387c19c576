/*
 * Checks the two guards that keep captured material away from a rebuild: one judges a path, the
 * other a tool's name and arguments, which hands path arguments to the first. Paths are tried in
 * both modes, tools in the stricter one.
 */
import { expect, it } from "vitest";
import { guardCleanRoomPath, guardMcpTool } from "./clean-room-guards.ts";

// ".daravor/./plans/../xray-raw" shrinks to ".daravor/xray-raw" before it is compared.
// "xray-raw-notes.md" passes, as the folder's name must end there.
it.each([
  ["src/app.ts", "allow", "allow"],
  ["CLEAN_ROOM_SPEC.md", "allow", "allow"],
  ["C:\\Work\\.daravor\\xray-raw\\page.html", "deny", "deny"],
  [".daravor/./plans/../xray-raw", "deny", "deny"],
  ["/work/.daravor/xray-raw-notes.md", "allow", "allow"],
  [".daravor/xray-clone-blueprint.json", "deny", "allow"],
  ["/opt/App/resources/app.asar.unpacked/main.js", "deny", "allow"],
  ["docs/app.asarium.md", "allow", "allow"],
])("%s: %s in the clean room, %s for a clone", (path, inCleanRoom, forClone) => {
  expect(guardCleanRoomPath(path, "clean_room_spec").decision).toBe(inCleanRoom);
  expect(guardCleanRoomPath(path, "ui_clone_extend").decision).toBe(forClone);
});

// "readBytes" is split into "read_bytes", so the "adb" across its words isn't found. In the last
// row the blank path passes and the loop goes on to archivePath.
it.each<[string, unknown, string]>([
  ["binary_overview", { path: "/opt/App/app.exe" }, ""],
  ["readBytes", undefined, ""],
  ["list_webhooks", null, ""],
  ["x".repeat(81), {}, "mcp_safety_denylist"],
  ["two words", {}, "mcp_safety_denylist"],
  ["ADBShell", {}, "mcp_safety_denylist"],
  ["runAdbShell", {}, "mcp_safety_denylist"],
  ["rizin_debug_start", {}, "mcp_safety_denylist"],
  ["Frida.trace", {}, "mcp_safety_denylist"],
  ["search_strings", { query: ["widevine"] }, "mcp_safety_denylist"],
  ["decompileFunction", {}, "clean_room_wall"],
  ["list_files", { path: " ", archivePath: "../.daravor/xray-raw/a.zip" }, "clean_room_wall"],
])("tool %s with %j: %s", (name, toolArguments, blockedBy) => {
  const decision = guardMcpTool(name, toolArguments, "clean_room_spec");
  expect("blockedBy" in decision ? decision.blockedBy : "").toBe(blockedBy);
});
