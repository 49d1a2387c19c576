/*
 * Decides whether a command merely reads, and refuses what it doesn't recognise. Code given inline
 * to Node or Python is judged by its own text alone. Any other command has its quoted texts set
 * aside, is cut at its separators, and passes only if each part starts with a known reader and has
 * no switch that writes or starts something.
 */
import { reachesComputer } from "./acting-files.ts";

const errorsAside = / 2> ?(?:&1|\/dev\/null)/g;
const inlineCode = /^(?:cd [\w./-]+ && )?(?:node|python3?) -(?:c|e|p|pe) +(?:'([^']*)'|"([^"$`\\]*)")$/;
/** Whatever could reach the web, write, or hide what it does. */
const reaching =
  /https?|fetch|socket|urllib|requests|\bnet\b|\bdns\b|ftp|smtp|write(?!\([^)]*\)$)|copy|append\w*File|\b(?:rm|cp)|unlink|rename|truncate|chmod|chown|link|mkdir|constructor|prototype|globalThis|import *\(|importlib|getattr|\] *\(|\[[^\]]*["'] *\+|\\[xu]|process\b(?!\.argv)|require\((?!["'](?:node:)?(?:fs|path)["']\))|import +(?!(?:csv|json|re|math|datetime|collections|statistics|sys)\b)/i;

/**
 * Tested after quoted texts have become "text", which is why "sed -n" may be followed by that
 * word.
 */
const reader = /^(?:awk|cat|cd|column|comm|cut|diff|dir|du|echo|file|find|grep|head|jq|ls|nl|pwd|rg|sed -n(?= (?:text|[\d,$]+p)(?: |$))|sort|stat|tail|tr|type|uniq(?= -|$)|wc|git (?:status|diff|log|show|ls-files|blame|rev-parse|branch(?=(?: -[arv]+)*$)))(?= |$)/;
const notOnlyReading = / -(?:exec|ok|delete|fprint|fls)| --?(?:ext-diff|output|pre|compress|in-place|files0)|^sort\b.* -\w*o|^sed\b.* -\w*i|^uniq .* \w|^(?:awk|cut|sed)\b.* -\w*f /;
/** Scripts of `awk` and `sed` can start programs and write files. */
const actingScript = /system|getline|print[^;}]*[>|]|(?:^|[;\d/}$ ])[ew](?: |$)/;

/** Whether a command only counts, adds up or shows what stands in the project's files. */
export function onlyReads(command: string): boolean {
  const text = command.trim().replace(errorsAside, "");
  const [, single, double] = inlineCode.exec(text) ?? [];
  const code = single ?? double;
  if (code !== undefined) return !reaching.test(code) && !reachesComputer(code);
  const scripts = text.match(/'[^']*'|"[^"]*"/g) ?? [];
  // A "|" within quotes must not cut the command: "grep 'a|b' c" becomes "grep text c". Double
  // quotes around "$", a backtick or a backslash stay, so that the next check refuses them by
  // their quote mark.
  const plain = text.replace(/'[^']*'|"[^"$`\\]*"/g, "text");
  if (/[<>`"'\\]|\$\(|(?<!&)&(?!&)/.test(plain) || (/\b(?:awk|sed)\b/.test(plain) && scripts.some((script) => actingScript.test(script.slice(1, -1))))) return false;
  // An empty part matches no reader, so "ls;" is refused.
  return plain.split(/&&|\|\|?|;|\n/).map((part) => part.trim()).every((part) => reader.test(part) && !notOnlyReading.test(part));
}
