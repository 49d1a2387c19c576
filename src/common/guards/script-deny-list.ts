/** Why a script never runs, whoever asks for it. */
export type ScriptDenial = "debugging_port" | "destructive" | "injection";

const inlineScript = /\bnode\s+(?:-(?:e|p|pe)|--(?:eval|print))\b/i;
const debuggingPort = /127\.0\.0\.1:9222|localhost:9222|connectOverCDP|webSocketDebuggerUrl/i;

/** With all that stands behind it in the same command. The length is bounded: this reads whatever a model writes. */
const removal = /\b(rm|del|erase|rd|rmdir)\b([^;&|\n]{1,4000})/gi;
/** "/", "/*", "C:\" */
const wholeDisk = { unix: /^\/+\.?\*?$/, windows: /^[a-z]:[\\/]?(?:\*(?:\.\*)?)?$/i };
const alwaysDestructive =
  /\bformat-volume\b|\bdiskpart\b|\breg\s{1,9}delete\s{1,9}["']?(?:hklm|hkey_local_machine)|\bcipher\s{1,9}\/w:|\bbcdedit\s{1,9}\/delete/i;

const injectionCall = /CreateRemoteThread|VirtualAllocEx|WriteProcessMemory|NtWriteVirtualMemory/i;
const injectionAim = /\b(?:inject|dll|aimbot|wallhack|esp|anticheat)\b/i;
const tampering = /\b(?:bypass|disable|(?:task)?kill|spoof|unhook)/i;
const antiCheat = /\b(?:EasyAntiCheat|BattlEye|vgk\.sys|Vanguard|Ricochet|Warden)\b/i;

/** Looks at everything of a script that will run. Null lets it run. */
export function denyScript(text: string): ScriptDenial | null {
  if (inlineScript.test(text) && debuggingPort.test(text)) return "debugging_port";
  if (wipesSystem(text)) return "destructive";
  const isInjection = isFollowedBy(text, injectionCall, injectionAim);
  return isInjection || text.split("\n").some((line) => isFollowedBy(line, tampering, antiCheat)) ? "injection" : null;
}

function wipesSystem(text: string): boolean {
  return alwaysDestructive.test(text) || [...text.matchAll(removal)].some(([, program = "", rest = ""]) => removesDisk(program.toLowerCase(), rest));
}

/** Its switches may stand before what it removes, or behind. */
function removesDisk(program: string, rest: string): boolean {
  // Quotes part no words: "$FOLDER"/* is one.
  const words = rest.split(/[\s,]+/).map((word) => word.replace(/["'`()[\]]+/g, ""));
  if (program === "rm") {
    const switches = words.filter((word) => word.startsWith("-")).join("");
    return words.some((word) => wholeDisk.unix.test(word)) && /r/i.test(switches) && /f/i.test(switches);
  }
  const switches = words.flatMap((word) => word.match(/^(?:\/[a-z][a-z:-]{0,8})+$/i) ?? []).join("");
  const clears = program === "del" || program === "erase" ? /[fsq]/i : /s/i;
  return words.some((word) => wholeDisk.windows.test(word)) && clears.test(switches);
}

function isFollowedBy(text: string, first: RegExp, second: RegExp): boolean {
  const start = text.search(first);
  return start >= 0 && second.test(text.slice(start));
}
