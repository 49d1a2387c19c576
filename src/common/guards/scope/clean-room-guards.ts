import type { XRayMode } from "../../operations/xray-operations.ts";
import { plainPath } from "./plain-path.ts";

export type PreToolUseDecision =
  | { decision: "allow" }
  | {
      /** "ask": the owner may unlock it. */
      decision: "ask" | "deny";
      blockedBy: "scope_lock" | "clean_room_wall" | "mcp_safety_denylist";
      /** For the model and the log. */
      reason: string;
    };

const rawCapture = /(?:^|\/)\.daravor\/xray-raw(?:\/|$)/;
const cloneBlueprint = /(?:^|\/)\.daravor\/xray-clone-blueprint\.json$/;
const appArchive = /\.asar(?:\.unpacked)?(?:\/|$)/;
/** The model can't, and the panel has words of its own. */
const unlessSwitched = 'or the owner switches X-Ray to 🧬 1:1 UI Clone & Extend Mode, which is "The same look" in its panel';

/** Keeps what was captured of someone else's program away from whoever builds anew after a written specification. */
export function guardCleanRoomPath(path: string, mode: XRayMode): PreToolUseDecision {
  const plain = plainPath(path);
  const isRaw = rawCapture.test(plain);
  if (mode === "ui_clone_extend") {
    return isRaw
      ? deny("clean_room_wall", `[🧬 CLONE BLUEPRINT GUARD]: Raw scratch file "${path}" is isolated; read ".daravor/xray-clone-blueprint.json" or "CLEAN_ROOM_SPEC.md" instead.`)
      : { decision: "allow" };
  }
  if (!isRaw && !cloneBlueprint.test(plain) && !appArchive.test(plain)) return { decision: "allow" };
  return deny("clean_room_wall", `[🛡️ PRE-TOOL-USE CLEAN-ROOM WALL]: Reading or accessing "${path}" is strictly blocked in 🛡️ Clean-Room Spec Mode. Build from CLEAN_ROOM_SPEC.md only (${unlessSwitched}).`);
}

// Of a tool's name, these see the words in lower case with "_" between them: "readBytes" is no "adb".
const liveTool = new RegExp(
  "frida(?!y)|gdb|xposed|jailbreak|(?:write|patch|dump)_(?:process_)?memory|(?:un)?install_apk|"
    + "(?:^|_)(?:adb|lldb|windbg|x64dbg|ptrace|debugger|breakpoints?|attach|inject|hook|unhook|flash|reboot)(?:_|$)|"
    + "(?:rizin|radare2?|r2|ida|ghidra)_debug(?:_|$)",
);
const sourceRecoveryTool = new RegExp(
  "decompil|deobfuscat|unminify|hexrays|jadx|apktool|ilspy|dnspy|retdec|fernflower|uncompyle|"
    + "(?:recover|restore|extract|dump|unpack)_(?:\\w+_)?(?:source|asar)|source_(?:recovery|restore|dump)",
);
const prohibitedWork = new RegExp(
  "anti[-_ ]?bot|captcha[-_ ]?(?:solver|bypass)|bypass[-_ ](?:captcha|turnstile|cloudflare|datadome|perimeterx|akamai)|"
    + "(?<![a-z])drm(?![a-z])|widevine|playready|denuvo|memory[-_ ]?patch|patch(?:ing)?[-_ ](?:process[-_ ])?memory|writeprocessmemory",
  "i",
);

const pathFields = [
  "path", "filePath", "targetPath", "binaryPath", "databasePath", "archivePath", "artifactPath", "bundlePath", "packagePath",
];

/** Whether a tool of the static-analysis server may be called. Live hooking and debugging never is. */
export function guardMcpTool(toolName: string, toolArguments: unknown, mode: XRayMode): PreToolUseDecision {
  const name = toolName.trim();
  if (!/^[\w.-]{1,80}$/.test(name)) {
    return deny("mcp_safety_denylist", `[🛑 PRE-TOOL-USE MCP BLOCKED]: Invalid or empty MCP tool name "${name}".`);
  }
  const words = name.replace(/(?<=[a-z\d])(?=[A-Z])|(?<=[A-Z])(?=[A-Z][a-z])/g, "_").toLowerCase().replace(/[.-]/g, "_");
  if (liveTool.test(words)) {
    return deny("mcp_safety_denylist", `[🛑 PRE-TOOL-USE MCP HARD-DENY]: Tool "${name}" performs live process hooking, debugging, or device mutation (frida/gdb/rizin_debug/adb) and is permanently disabled. Use static analysis tools only.`);
  }
  if (prohibitedWork.test(asJson(toolArguments))) {
    return deny("mcp_safety_denylist", `[🛑 PRE-TOOL-USE MCP HARD-DENY]: Arguments for "${name}" matched prohibited anti-bot/DRM/memory-patching pattern.`);
  }
  if (mode === "clean_room_spec" && sourceRecoveryTool.test(words)) {
    return deny("clean_room_wall", `[🛡️ PRE-TOOL-USE CLEAN-ROOM WALL]: Verbatim decompilation/source-recovery tool "${name}" is blocked in 🛡️ Clean-Room Spec Mode. Use high-level schema/metadata tools (e.g., binary_overview, inspect_sqlite_database, inspect_wasm_artifact), ${unlessSwitched}.`);
  }
  const fields = Object(toolArguments) as Record<string, unknown>;
  for (const field of pathFields) {
    const path = fields[field];
    const decision = typeof path === "string" ? guardCleanRoomPath(path, mode) : null;
    if (decision?.decision === "deny") return decision;
  }
  return { decision: "allow" };
}

/** What can't be written as JSON can't be called with either: no pattern has to find anything in it. */
function asJson(value: unknown): string {
  try {
    return JSON.stringify(value) ?? "";
  } catch {
    return "";
  }
}

function deny(blockedBy: "clean_room_wall" | "mcp_safety_denylist", reason: string): PreToolUseDecision {
  return { decision: "deny", blockedBy, reason };
}
