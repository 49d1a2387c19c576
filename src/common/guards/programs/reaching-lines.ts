import { onceForText } from "./once-for-text.ts";

export interface ReachingLine {
  text: string;
  /** The first of its ways to reach beyond the program, and how many it has: whoever sends off a key or starts a download needs two. */
  way: number;
  ways: number;
}

/** SQL is written in either case. */
const sql = (words: string) => words.replace(/[a-z]/g, (letter) => `[${letter}${letter.toUpperCase()}]`).replaceAll(" ", String.raw`\s+`);

const textBecomesProgram = /(?<![.\w])exec\s*\(|\b(?:eval|Function|__import__|unserialize|marshal\.loads|pickle\.loads?|shelve\.open|joblib\.load|torch\.load)\s*\(|\b(?:globalThis|process|global)\s*\[|\b(?:require|import)\s*\(\s*(?!\s|["'`][^"'`$]*["'`]\s*[,)])/;
const otherPrograms = /\b(?:child_process|subprocess|ProcessBuilder|getRuntime|proc_open|shell_exec|passthru|Command::new|exec\.Command)\b|\b(?:execSync|execFile(?:Sync)?|execa|execv\w*|spawn(?:Sync)?|fork|popen|system|dlopen)\s*\(|^\s*(?:resource|provisioner|module)\s+"|^\s*(?:- )?(?:image|run|command|args):\s(?!.*[;,{]$)/;
const serverPrograms = /(?:^|[\s;&|(`"'@])(?:curl|wget|nc|ncat|ssh|scp|sftp|rsync|telnet|git\s+push|(?:npm|yarn|pnpm|cargo|twine)\s+(?:publish|upload))\s/;
const serverCalls = /\b(?:fetch|sendBeacon|urlopen|urlretrieve|createConnection|curl_exec|fsockopen|sendmail|sendMail)\s*\(|\b(?:XMLHttpRequest|WebSocket|EventSource|smtplib|Net::(?:HTTP|SMTP)|HttpClient|reqwest|UdpSocket|TcpStream)\b|\b(?:https?|net|tls|dgram|axios|requests|httpx|socket|urllib3?)\.(?:request|get|post|put|patch|delete|connect|create\w*|socket|Post|Get|NewRequest|Dial)\s*\(/;
/** Names of programming interfaces, and of programs: whatever else a file says stays within its own program. */
const reaches: readonly RegExp[] = [
  textBecomesProgram,
  // What lies outside the project.
  /\bhomedir\s*\(|\bexpanduser\b|\$\{?HOME\b|["'`\s]~\/|["'`\s]\/(?:Users|home|etc|root)\/|^[\w\s]+[:?+]?=\s*["']?\.\.\/|\.(?:ssh|aws|gnupg|netrc|npmrc)\b/,
  serverPrograms,
  serverCalls,
  otherPrograms,
  // Packages that come from anywhere.
  /^\s*(?:-i\s|--(?:extra-)?index-url\b|--find-links\b|(?:[\w.[\]-]+\s*@\s*)?(?:git\+\w+:|https?:\/\/\S+\.(?:whl|tgz|tar\.\w+|zip)\b))/,
  /\b(?:rm|rmSync|rmdir(?:Sync)?|unlink(?:Sync)?|rmtree|removeSync|emptyDir(?:Sync)?|remove_(?:dir_all|file)|RemoveAll|rimraf|del)\s*\(|\bos\.(?:remove|unlink)\b|\bFile\.delete\b|(?:^|[\s;&|(`"'@])(?:rm|shred|unlink)\s+-/,
  new RegExp(String.raw`\b(?:${sql("delete from|drop (?:column|database|schema|table|view)|truncate table")}|${sql("update")}\s+[\w."]+\s+${sql("set")})\b`),
  /\bprocess\.env\b|\bos\.environ\b|\bgetenv\b|\bENV\[|\benv::vars?\b|\bos\.(?:Getenv|Environ)\b/,
  // Something packed, that nobody can read by eye.
  /\b(?:fromCharCode|atob|b64decode|base64_decode|fromhex|unhexlify)\s*\(|["']base64["']|\bfrom\s*\([^\n]{0,200}?["']hex["']|["'`][\w+/=-]{150,}["'`]|(?:\\x[\da-f]{2}|\\u[\da-f]{4}){4}/,
  // Which function is called, only the program knows.
  /[\w$)\]]\s*\[(?!\s*(?:\d+|"[^"\n]*"|'[^'\n]*')\s*\])[^\]\n]{1,200}\](?:\?\.)?\(|\.constructor\s*[[(]/,
];
const anyReach = new RegExp(reaches.map(({ source }) => `(${source})`).join("|"), "gm");
const [before, longest] = [60, 180];

/** Where a program reaches beyond itself, wherever in its text that stands. Of a very long line, the surroundings of each such place. */
export const reachingLines = onceForText((text: string): readonly ReachingLine[] => {
  const found = new Map<string, ReachingLine>();
  let end = 0;
  for (const match of text.matchAll(anyReach)) {
    const at = match.index + match[0].search(/\S|$/);
    if (at < end) continue;
    const start = text.lastIndexOf("\n", at) + 1;
    const stop = text.indexOf("\n", at);
    const from = Math.max(start, at - before);
    end = Math.min(stop === -1 ? text.length : stop, from + longest);
    const line = text.slice(from, end).trim();
    if (/^\s*\/\/ /.test(text.slice(start, at))) continue;
    const ways = reaches.filter((reach) => reach.test(line)).length + (serversNamedIn(line).length > 0 ? 1 : 0);
    found.set(line, { text: line, way: match.slice(1).findIndex((group) => group !== undefined), ways });
  }
  return [...found.values()];
});

/** Whether a text in a programming language runs others, or what it makes up on the way. */
export function startsPrograms(text: string): boolean {
  return textBecomesProgram.test(text) || otherPrograms.test(text);
}

/** Whether it plainly speaks to servers. Whatever it loads may do so, too. */
export function callsServers(text: string): boolean {
  return serverPrograms.test(text) || serverCalls.test(text);
}

/** Those first that do most at once, and of the others some of each kind: a hundred harmless ones hide none. */
export function mostTelling<Line extends ReachingLine>(lines: readonly Line[]): Line[] {
  const counts = new Map<string, number>();
  const turns = new Map(lines.map((line) => {
    const kind = `${line.ways} ${line.way}`;
    counts.set(kind, (counts.get(kind) ?? 0) + 1);
    return [line, counts.get(kind) ?? 0];
  }));
  const turnOf = (line: Line) => turns.get(line) ?? 0;
  return lines.toSorted((one, other) => other.ways - one.ways || turnOf(one) - turnOf(other) || one.way - other.way);
}

const server = /\b(?:https?|wss?|ftp):\/\/(?:[^\s/@"'`]*@)?([\w.-]+\.\w+)/g;
/** Names that are kept free for tests and examples, and this computer. */
const nobodys = /^(?:127\.|0\.0\.0\.0)|(?:^|\.)(?:example\.(?:com|net|org)|example|invalid|localhost|test)$/;

export function serversNamedIn(text: string): string[] {
  return [...new Set(Array.from(text.matchAll(server), ([, name = ""]) => name.toLowerCase()))].filter((name) => !nobodys.test(name));
}

const loadedPackage = /(?:\bfrom|\bimport|\brequire\s*\()\s*["']((?:@[\w.-]+\/)?[a-z][\w.:-]*)|^\s*(?:from|import)\s+(\w+)(?=[\w.]*\s*(?:$|,\s*\w|import\b|as\b))/gm;

/** What a program can do by them stands in none of the project's files. Those of Node are known. */
export const packagesLoadedBy = onceForText((text): readonly string[] => modulesLoadedBy(text).filter((name) => !name.startsWith("node:")));

export function modulesLoadedBy(text: string): string[] {
  return [...new Set(Array.from(text.matchAll(loadedPackage), ([, name, module]) => name ?? module ?? ""))];
}
