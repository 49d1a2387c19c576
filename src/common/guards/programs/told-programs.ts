import { fileName } from "../../text/file-name.ts";

const longestText = 100_000;
const runners =
  "(?:ba|z|da|k)?sh|node|deno|bun|python3?|ruby|perl|php|powershell|pwsh|cmd|source|npx|bunx|uvx|make|just|(?:npm|pnpm|yarn|bun|pip3?|pipx|gem|cargo|go|brew|composer) (?:add|dlx|exec|get|i|install|run|x)";
const started = new RegExp(`(?<![\\w./\\\\-])(?:(?:${runners}) +(?:-[\\w=-]+ +){0,4}|\\.[\\\\/])([\\w@][\\w@./\\\\-]*)`, "gi");
const path = /[\w./\\-]+/g;
/** What only a shell runs, also where nothing stands before it. */
const isProgram = /\.(?:sh|bash|bat|cmd|ps1)$|[/\\][\w-]+$/i;
/** Sources name each other so. */
const isImport = /["']\.[\\/].*\.(?:[cm]?[jt]sx?|json|s?css|vue|svelte)$/i;

/** The programs that a text tells its reader to run, by the names of their files or packages. */
export function programsNamedIn(text: string): string[] {
  const some = text.slice(0, longestText);
  const scripts = (some.match(path) ?? []).map(withoutFullStop).filter((word) => isProgram.test(word));
  const others = [...some.matchAll(started)].filter(({ index, 0: found }) => !isImport.test(`${some.charAt(index - 1)}${found}`));
  return [...scripts, ...others.map(([, name = ""]) => withoutFullStop(name))].map(nameOf).filter(Boolean);
}

/** All that a command could start, by the same names. */
export function namesInCommand(command: string): string[] {
  return command.split(/[\s"'`;|&()<>=]+/).map(nameOf).filter(Boolean);
}

function nameOf(path: string): string {
  return fileName(path.replaceAll("\\", "/")).toLowerCase();
}

function withoutFullStop(word: string): string {
  return word.endsWith(".") ? word.slice(0, -1) : word;
}
