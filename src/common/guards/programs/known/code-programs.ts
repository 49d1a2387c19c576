/*
 * Lists build tools, package managers, container tools and interpreters as rows of names, facts
 * and, for a few, words by which they only ask for something. known-programs.ts splits the names
 * at spaces, so all names of a row share one facts object. It then fills a map by name, where a
 * name repeated in a later row would replace the earlier facts.
 */
import type { ProgramRow } from "./program-facts.ts";

/**
 * Found for "./gradlew" too: recipesOf looks up the bare name, while factsOf gives no facts for a
 * path of the project's own.
 */
const gradle = ["build.gradle", "build.gradle.kts"];
const compose = ["compose.yaml", "compose.yml", "docker-compose.yaml", "docker-compose.yml", "Dockerfile"];
const make = ["GNUmakefile", "makefile", "Makefile"];
/**
 * Anchored at both ends, so "exec" matches but "execute" doesn't. "run" is left out because "npm
 * run build" names a script, not a program.
 */
const ofPackage = /^(?:create|dlx|exec|init|x)$/;
/**
 * Here "run" does lead to another program: in "poetry run pytest", pytest comes with its own
 * words.
 */
const ofEnvironment = /^(?:exec|run)$/;
/**
 * The end is open after a space: "view react version" matches, "viewer" doesn't. Of the settings
 * only the registry may be asked for, as others can hold a token.
 */
const asksForPackages = /^(?:config get registry|info|owner ls|view|whoami)(?= |$)/;
/**
 * Two-word orders must match as a pair: "compose ps" does, "compose up" and "image rm" don't.
 */
const asksForContainers = /^(?:images|ps|context (?:ls|show)|(?:compose|container|image|network|volume) ls|compose (?:images|ps))(?= |$)/;

/** What builds, tests or runs a project's code. */
export const codePrograms: readonly ProgramRow[] = [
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
  ["pytest", { buildsFolder: true, runsTests: true, goesBy: ["conftest.py"] }],
  ["cargo", { buildsFolder: true, takesOrders: true, goesBy: [".cargo/config.toml", "build.rs"] }],
  ["composer", { buildsFolder: true, takesOrders: true, goesBy: ["composer.json"] }],
  ["dotnet go pip pip3 swift", { buildsFolder: true, takesOrders: true }],
  ["pdm poetry uv", { buildsFolder: true, takesOrders: true, startsBehind: ofEnvironment }],
  ["bundle hatch pipenv rye", { buildsFolder: true, startsBehind: ofEnvironment }],
  ["ava jest karma mocha rspec unittest vitest", { buildsFolder: true, runsTests: true }],
  ["bazel cypress grunt gulp lein mix mvn mvnw next ng nodemon nx playwright rails sbt turbo", { buildsFolder: true }],
  ["pm2", { buildsFolder: true }, { asks: /^(?:list|ls|status)$/ }],
  ["docker podman", { takesOrders: true, goesBy: compose }, { asks: asksForContainers }],
  ["docker-compose", { buildsFolder: true, goesBy: compose }],
  ["node-gyp", { buildsFolder: true, goesBy: ["binding.gyp"] }],

  ["npm", { managesPackages: true, followsLines: true, goesBy: [".npmrc"], startsBehind: ofPackage }, { asks: asksForPackages, heedsFolder: true }],
  ["pnpm", { managesPackages: true, followsLines: true, goesBy: [".npmrc", ".pnpmfile.cjs"], startsBehind: ofPackage }, { asks: asksForPackages, heedsFolder: true }],
  ["yarn", { managesPackages: true, followsLines: true, goesBy: [".yarnrc", ".yarnrc.yml"], startsBehind: ofPackage }, { asks: asksForPackages, heedsFolder: true }],
  ["bun", { managesPackages: true, followsLines: true, interprets: true, startsBehind: ofPackage }],
  ["npx", { buildsFolder: true, goesBy: [".npmrc"], startsBehind: "nothing" }],
  ["bunx pipx pnpx uvx", { buildsFolder: true, startsBehind: "nothing" }],

  ["deno lua node nodejs perl php ruby ts-node tsx", { interprets: true }],
  ["py python", { interprets: true, startsBehind: /^-m$/ }],
  ["http-server http.server live-server serve", { servesFolder: true }],
  [". bash dash fish powershell pwsh sh source zsh", { interprets: true, isShell: true }],
  ["eval iex invoke-expression", { startsBehind: "nothing" }],
];
