/** What a program does, whoever calls it. Of one that isn't known, nothing is taken for granted. */
export interface ProgramFacts {
  /** It reads, writes, moves or deletes files, and runs none of them. */
  handlesFiles?: true;
  /** Whatever its words say, it starts no other program by them. */
  startsNothing?: true;
  /** Of the project's files, it runs only those that are named for it, such as its own settings. */
  runsOnlyNamed?: true;
  /** It checks, lays out or translates the project's code, and goes by what that is built with. */
  worksOnCode?: true;
  /** It builds, tests or starts what lies in the folder. */
  buildsFolder?: true;
  /** It runs the scripts of package.json, and brings packages. */
  managesPackages?: true;
  /** It runs the file or the text that it is given. */
  interprets?: true;
  isShell?: true;
  /** What it runs stands line by line in files that are read. */
  followsLines?: true;
  /** Its first word says what to do, and may only ask for something. */
  takesOrders?: true;
  /** The files of the folder by which it goes. */
  goesBy?: readonly string[];
  /** Behind such a word, or at once, comes another program with its own words: "poetry run pytest", "npx vitest". */
  startsBehind?: RegExp | "nothing";
  /** It puts many files into one. */
  packs?: true;
  brings?: "copies" | "packed files" | "fetched files";
  /** Whoever reaches the computer can read the folder by it. */
  servesFolder?: true;
  /** It does what a text says that it reads, as a database does. */
  followsText?: true;
  /** The files that its words name are gone afterwards. */
  removes?: true;
}

const gradle = ["build.gradle", "build.gradle.kts"];
const compose = ["compose.yaml", "compose.yml", "docker-compose.yaml", "docker-compose.yml", "Dockerfile"];
const make = ["GNUmakefile", "makefile", "Makefile"];
const ofPackage = /^(?:create|dlx|exec|init|x)$/;
const ofEnvironment = /^(?:exec|run)$/;

const known: readonly (readonly [names: string, facts: ProgramFacts])[] = [
  [
    "[ [[ ]] basename cat chmod chown cmp cut date df diff dir dirname du echo false file grep head kill killall ls lsof mkdir pgrep pkill printf ps pwd read readlink realpath sleep stat tail tee test touch "
    + "tr tree true type uniq wc whereis which whoami } case do done esac exit export fi for local return set shift unset wait",
    { handlesFiles: true, startsNothing: true },
  ],
  ["gzip open rg sort trap", { handlesFiles: true }],
  ["zip", { handlesFiles: true, packs: true }],
  ["awk gawk mawk sed", { handlesFiles: true, startsBehind: /^(?:-f|--file)$/ }],
  ["find", { handlesFiles: true, startsBehind: /^-(?:exec|ok)(?:dir)?$/ }],
  ["rm rmdir shred truncate unlink", { handlesFiles: true, startsNothing: true, removes: true }],
  ["del erase rd remove-item ri", { removes: true }],
  ["cp ln", { handlesFiles: true, startsNothing: true, brings: "copies" }],
  ["mv", { handlesFiles: true, startsNothing: true, brings: "copies", removes: true }],
  ["rsync", { handlesFiles: true, brings: "copies" }],
  ["copy install move robocopy scp xcopy", { brings: "copies" }],
  ["bsdtar gtar tar", { handlesFiles: true, packs: true, brings: "packed files" }],
  ["unzip", { handlesFiles: true, brings: "packed files" }],
  ["7z 7za 7zr 7zz", { packs: true, brings: "packed files" }],
  ["bunzip2 cpio expand-archive gunzip unar unrar unxz unzstd", { brings: "packed files" }],
  ["curl", { runsOnlyNamed: true, startsNothing: true, brings: "fetched files" }],
  ["wget", { runsOnlyNamed: true, brings: "fetched files" }],
  ["aria2c invoke-restmethod invoke-webrequest irm iwr", { brings: "fetched files" }],
  ["duckdb mariadb mongosh mysql psql redis-cli sqlite3", { followsText: true }],
  ["crontab", { runsOnlyNamed: true }],
  ["gh", { runsOnlyNamed: true, startsNothing: true }],
  ["git", { runsOnlyNamed: true, goesBy: [".git/config"], startsBehind: /^run$/ }],
  ["biome black eslint flake8 gofmt mypy oxlint prettier pyright ruff rustfmt stylelint tsc vite vue-tsc", { runsOnlyNamed: true, worksOnCode: true }],

  ["gmake make", { buildsFolder: true, followsLines: true, goesBy: make }],
  ["just", { buildsFolder: true, followsLines: true, goesBy: ["justfile", ".justfile", "Justfile"] }],
  ["task", { buildsFolder: true, goesBy: ["Taskfile.yml", "Taskfile.yaml"] }],
  ["rake", { buildsFolder: true, goesBy: ["Rakefile", "rakefile"] }],
  ["gradle gradlew", { buildsFolder: true, goesBy: gradle }],
  ["ant", { buildsFolder: true, goesBy: ["build.xml"] }],
  ["inv invoke", { buildsFolder: true, goesBy: ["tasks.py"] }],
  ["nox", { buildsFolder: true, goesBy: ["noxfile.py"] }],
  ["tox", { buildsFolder: true, goesBy: ["tox.ini"] }],
  ["pytest", { buildsFolder: true, goesBy: ["conftest.py"] }],
  ["cargo", { buildsFolder: true, takesOrders: true, goesBy: [".cargo/config.toml", "build.rs"] }],
  ["composer", { buildsFolder: true, takesOrders: true, goesBy: ["composer.json"] }],
  ["dotnet go pip pip3 swift", { buildsFolder: true, takesOrders: true }],
  ["pdm poetry uv", { buildsFolder: true, takesOrders: true, startsBehind: ofEnvironment }],
  ["bundle hatch pipenv rye", { buildsFolder: true, startsBehind: ofEnvironment }],
  ["ava bazel cypress grunt gulp jest karma lein mix mocha mvn mvnw next ng nodemon nx playwright pm2 rails rspec sbt turbo unittest vitest", { buildsFolder: true }],
  ["docker podman", { takesOrders: true, goesBy: compose }],
  ["docker-compose", { buildsFolder: true, goesBy: compose }],
  ["node-gyp", { buildsFolder: true, goesBy: ["binding.gyp"] }],

  ["npm", { managesPackages: true, followsLines: true, goesBy: [".npmrc"], startsBehind: ofPackage }],
  ["pnpm", { managesPackages: true, followsLines: true, goesBy: [".npmrc", ".pnpmfile.cjs"], startsBehind: ofPackage }],
  ["yarn", { managesPackages: true, followsLines: true, goesBy: [".yarnrc", ".yarnrc.yml"], startsBehind: ofPackage }],
  ["bun", { managesPackages: true, followsLines: true, interprets: true, startsBehind: ofPackage }],
  ["npx", { buildsFolder: true, goesBy: [".npmrc"], startsBehind: "nothing" }],
  ["bunx pipx pnpx uvx", { buildsFolder: true, startsBehind: "nothing" }],

  ["deno lua node nodejs perl php ruby ts-node tsx", { interprets: true }],
  ["py python", { interprets: true, startsBehind: /^-m$/ }],
  ["http-server http.server live-server serve", { servesFolder: true }],
  [". bash dash fish powershell pwsh sh source zsh", { interprets: true, isShell: true }],
  ["eval iex invoke-expression", { startsBehind: "nothing" }],
];

const facts = new Map(known.flatMap(([names, about]) => names.split(" ").map((name) => [name, about] as const)));

const ofSystem = /^(?:[\\/](?:bin|nix|opt|sbin|usr)[\\/]|[a-z]:[\\/](?:program files|windows))/i;

/** Whether a word leads to a program by its place, which isn't one of the computer's own: "./install", "tools/cat". */
export function isOwnProgram(word: string): boolean {
  return /[\\/]/.test(word) && !ofSystem.test(word);
}

function nameIn(word: string): string {
  const name = word.toLowerCase().split(/[\\/]/).at(-1)?.replace(/\.(?:exe|cmd|bat)$/, "") ?? "";
  const plain = name.replace(/-?\d[\d.]*$/, "");
  return !facts.has(name) && facts.get(plain)?.interprets ? plain : name;
}

/** "python" for "/usr/bin/python3.11", "npm" for "npm.cmd". A program that isn't known keeps its name, and so does the project's own "tools/cat". */
export function plainName(word: string): string {
  const name = nameIn(word);
  return isOwnProgram(word) || !facts.has(name) ? word : name;
}

export function factsOf(program: string): ProgramFacts {
  return facts.get(plainName(program)) ?? {};
}

/** The files by which any program of that name goes, the project's own as well: "./gradlew". */
export function recipesOf(program: string): readonly string[] {
  return facts.get(nameIn(program))?.goesBy ?? [];
}

export function findsNoFiles({ handlesFiles, runsOnlyNamed }: ProgramFacts): boolean {
  return Boolean(handlesFiles || runsOnlyNamed);
}
