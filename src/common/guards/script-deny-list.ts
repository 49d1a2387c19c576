/** Why a script never runs, whoever asks for it. */
export type ScriptDenial = "debugging_port" | "destructive" | "injection";

const inlineScript = /\bnode\s+-e\b/i;
const debuggingPort = /127\.0\.0\.1:9222|localhost:9222|connectOverCDP|webSocketDebuggerUrl/i;

// Where a path or a command ends. Gaps and repeats are bounded: these read whatever a model writes.
const end = String.raw`["']?(?:$|[\s;&|)\u0060])`;
const windowsRoot = String.raw`["']?[a-z]:[\\/]?(?:\*(?:\.\*)?)?${end}`;
const removeRoot = new RegExp(String.raw`\brm((?:\s{1,9}-[\w-]{1,40}){1,12})\s{1,9}["']?/\*?${end}`, "gi");
const deleteDrive = new RegExp(String.raw`\b(?:del|erase)((?:\s{0,9}/[a-z:-]{1,9}){1,12})\s{1,9}${windowsRoot}`, "gi");
const removeDrive = new RegExp(String.raw`\b(?:rd|rmdir)((?:\s{0,9}/[a-z]{1,9}){1,12})\s{1,9}${windowsRoot}`, "gi");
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
  const flagsOf = (pattern: RegExp) => [...text.matchAll(pattern)].map(([, flags = ""]) => flags);
  return (
    alwaysDestructive.test(text)
    || flagsOf(removeRoot).some((flags) => /r/i.test(flags) && /f/i.test(flags))
    || flagsOf(deleteDrive).some((flags) => /[fsq]/i.test(flags))
    || flagsOf(removeDrive).some((flags) => /s/i.test(flags))
  );
}

function isFollowedBy(text: string, first: RegExp, second: RegExp): boolean {
  const start = text.search(first);
  return start >= 0 && second.test(text.slice(start));
}
