import { filesLoadedBy, programName } from "#common/guards/programs/files-run.ts";
import { foldersSearchedBy, isContent, mayRun, settingsTakenBy } from "#common/guards/programs/folders-searched.ts";
import { factsOf, findsNoFiles, packageManagers } from "#common/guards/programs/known-programs.ts";
import { OwnPackages } from "./own-packages.ts";
import type { Found } from "./project-files.ts";
import type { CommandReading } from "./read-command.ts";

export interface LoadedFiles {
  /** Those that a file names which runs. */
  loaded: Found[];
  /** Those among which a program looks by itself: "vitest" names none of the tests that it runs. */
  found: Found[];
  /** There are too many of them. */
  unread: string[];
}

/** Beyond them, a step would wait too long. */
const [mostRead, mostGuessed, mostPerhaps] = [1000, 500, 300];
const isTest = /(?:^|[/._-])(?:tests?|specs?|conftest)(?=[/._-])/i;
const isWorkflow = /^\.(?:github\/workflows\/|gitlab-ci\.yml$|circleci\/)/;
/** "npm run next", "import '#money'": what that means, package.json says. */
const goesByPackage = new RegExp(`\\b(?:${packageManagers.join("|")})\\s|["'\`]#\\w`);

/** "sed -i s/5/6/ prices.js" */
export function onlyHandlesFiles({ own, called }: Pick<CommandReading, "own" | "called">): boolean {
  return [...own, ...called].every(({ words: [program = ""], standsIn }) => standsIn === "text" || factsOf(program).handlesFiles);
}

/** All who judge a command ask for them. */
const loadedBy = new WeakMap<CommandReading, Promise<LoadedFiles>>();

/** What a command's files load or take in, and what that names in turn. */
export async function findLoaded(reading: CommandReading): Promise<LoadedFiles> {
  const known = loadedBy.get(reading) ?? readLoaded(reading);
  loadedBy.set(reading, known);
  return known;
}

async function readLoaded(reading: CommandReading): Promise<LoadedFiles> {
  const { own, called, run, files } = reading;
  const commands = [...own, ...called];
  if (onlyHandlesFiles(reading)) return { loaded: [], found: [], unread: [] };
  // "eslint src" runs nothing there.
  const takesMany = commands.some(({ words: [program = ""] }) => !findsNoFiles(factsOf(program)) && !factsOf(program).managesPackages);
  const packages = new OwnPackages(files);
  const known = new Set(run.map(({ path }) => path));
  let guesses = 0;
  const read = async (paths: readonly string[], most = mostRead) => {
    const wanted = [...new Set(paths)].filter((path) => !known.has(path) && files.mayHold(path) && (files.has(path) || ++guesses <= mostGuessed)).slice(0, most);
    for (const path of wanted) known.add(path);
    return files.read(wanted);
  };
  const namedBy = async (some: readonly Found[]) => {
    const texts = some.filter(({ path }) => !isContent(path) && packages.isOwn(path));
    const named = texts.map(({ path, text }) => files.named.in(text, path));
    const loaded = texts.flatMap(({ path, text }) => [...filesLoadedBy(text, path), ...(goesByPackage.test(text) ? ["package.json"] : [])]);
    // A folder of a few steps is sooner taken as a whole than one with all of the app.
    const together = [...new Set(named.flatMap((one) => one.together))].toSorted((one, other) => one.length - other.length).flat().filter((path) => !isContent(path));
    return { single: [...loaded, ...named.flatMap((one) => one.single), ...(await packages.loadedBy(texts))], together: takesMany ? together : [] };
  };

  const searched = searchedBy(reading);
  const loaded: Found[] = [];
  const found = await read(searched);
  const unread = searched.filter((path) => !known.has(path));
  let room = mostPerhaps;
  for (let [certain, perhaps] = [run, found]; certain.length + perhaps.length > 0 && loaded.length < mostRead;) {
    const [byCertain, byPerhaps] = [await namedBy(certain), await namedBy(perhaps)];
    certain = await read(byCertain.single);
    perhaps = await read([...byCertain.together, ...byPerhaps.single], room);
    room -= perhaps.length;
    loaded.push(...certain);
    found.push(...perhaps);
  }
  return { loaded, found, unread };
}

function searchedBy({ own, called, run, files }: CommandReading): string[] {
  const commands = [...own, ...called];
  const folders = new Set(files.names.flatMap((file) => file.split("/").map((_, depth, parts) => parts.slice(0, depth).join("/"))));
  const programs = new Set([...files.names, ...run.map(({ path }) => path)]);
  const searched = commands.flatMap((command) => foldersSearchedBy(command, programs, folders));
  const settings = commands.flatMap((command) => settingsTakenBy(command, files.names));
  // Of very many, tests run more often than what they test.
  const rankOf = (file: string) => (programName.test(file) ? Number(isTest.test(file)) : -1);
  // What the server does with each push.
  const startsAll = commands.some(({ words }) => words[0] === "git" && words.includes("push"));
  // "gh workflow run tests.yml"
  const started = commands.flatMap(({ words }) => (words[0] === "gh" && words[1] === "workflow" ? words : []));
  const workflows = files.names.filter((file) => isWorkflow.test(file) && (startsAll || started.some((word) => file.endsWith(`/${word}`))));
  return [...settings, ...workflows, ...files.names.filter((file) => searched.some((folder) => mayRun(file, folder))).toSorted((one, other) => rankOf(other) - rankOf(one))];
}
