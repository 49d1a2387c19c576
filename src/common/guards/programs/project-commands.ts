import { wordsIn } from "../../text/words-in.ts";

/** What a project does for itself: its own checks and builds, a look at its files, and what its history keeps. */
const checks = [
  "(?:npm|pnpm|yarn|bun)(?: run)? (?:test|build|lint|types|typecheck|type-check|check|format|dev|start|preview)(?::[\\w-]+)?",
  "(?:npm|pnpm|yarn) (?:ci|i|install|ls|list|outdated)", "node --(?:test|check)",
  "node(?= (?!\\S*\\.\\.)[\\w./-]+\\.(?:test|spec)\\.[cm]?[jt]s(?: |$))", "(?:npm|pnpm|yarn) audit(?!.* fix)",
  "(?:npx |pnpm |yarn |bunx )?(?:vitest(?: run)?|jest|tsc|eslint|oxlint|prettier|playwright test|vite build)",
  "(?:python3? -m |uv run |poetry run )?(?:pytest|unittest|tox|nox)", "(?:mvn|gradle|\\.\\/gradlew|dotnet|mix|swift|deno|composer|rake|flutter) (?:test|build)", "(?:bundle exec )?rspec", "cargo (?:test|build|check|clippy)", "go (?:test|build|vet)", "make(?: (?:test|build|check|all))?(?= *$| -)",
  "git (?:init|status|diff|log|show|ls-files|blame|rev-parse|branch|add|commit|stash)", "git config user\\.(?:name|email)",
  "(?:ls|dir|pwd|cat|type|head|tail|wc|grep|rg|mkdir|cd)", "(?:node|npm|pnpm|yarn|python3?|git|cargo) (?:--version|-v)$",
];
/** Those of a line, and of several lines. */
export function commandsIn(script: string): string[] {
  return script.split(/&&|\|\|?|;|\n/);
}

/** What may follow: switches that only say how much is shown, and the places of sources and tests. */
const harmless = [
  "--", "--(?:run|coverage|silent|verbose|quiet|fix|write|no-?emit|build|watch(?:=false)?|stat|oneline|porcelain|short|cached|staged|all|name-only|amend|no-edit|ci|list|passWithNoTests)",
  "--(?:reporter|test-reporter)[= ](?:dot|spec|tap|verbose|default|basic|list)", "-(?:a|q|s|v|vv|la|al|l|r|n|i|p|u|am|m|b|rn|ri|d|w|y)", "-\\d+", "HEAD[~^\\d]*",
];
const place = "(?!.*\\.\\.)[\\p{L}\\p{N}_@*.][\\p{L}\\p{N}_@*.\\\\/+,:-]*";
/** A test runner runs the file that it is given; a mere word chooses among its tests. */
const testPlace = "(?!-)[\\w-]+|(?!.*\\.\\.)(?:[\\w.-]+[\\\\/])*(?:tests?|specs?|__tests__|[\\w.-]+\\.(?:test|spec)\\.\\w+)[\\\\/]?";
const runsFiles = /^(?:npm|pnpm|yarn|bun|npx|bunx|vitest|jest|node|playwright|pytest|python)/i;
const isCheck = new RegExp(`^(?:${checks.join("|")})(?= |$)`, "i");
const [harmlessWord, placeWord, testPlaceWord] = [harmless.join("|"), place, testPlace].map((words) => new RegExp(`^(?:${words})$`, "iu")) as [RegExp, RegExp, RegExp];

function isOwnCheck(command: string): boolean {
  const [check = ""] = isCheck.exec(command) ?? [];
  const mayName = runsFiles.test(check) ? testPlaceWord : placeWord;
  return check !== "" && command.slice(check.length).split(" ").filter(Boolean).every((word) => harmlessWord.test(word) || mayName.test(word));
}

const installsPackage = /^(?:npm|pnpm|yarn) (?:ci|i|install) (?:.* )?[^-\s]/i;
/** Git only keeps it, and no shell finds a command in it. */
const commitMessage = /(?<=(?:^|[&;|\n] *)git commit [^;&|<>$`\n()"']*(?:-a?m|--message)[ =]?)(?:"[^"$`\\%\n]*"|'[\p{L}\p{N} .,:;!?/#+-]*')/giu;
const errorsToo = / 2>(?:&1|\/dev\/null)(?= |$)/g;

/** Of several commands, each has to be one. */
export function isProjectsOwnCommand(command: string): boolean {
  const text = command.trim().replace(/[^\S\n]+/g, " ").replace(commitMessage, "text").replace(errorsToo, "").replace(/["']/g, "");
  // A backslash is part of a path, or hides a switch.
  const parts = [text, text.replaceAll("\\", "")].flatMap(commandsIn);
  return parts.map((part) => part.trim()).every((part) => isOwnCheck(part) && !installsPackage.test(part));
}

const runner = /^(?:(?:npm|pnpm|yarn|bun|npx|bunx|make|just|pip3?|composer|gem|cargo|go|deno|source)\b|(?:node|python3?|ruby|perl|php|(?:ba|z|da)?sh|powershell|pwsh|cmd)(?: +(?!-[cep]\b)|$)|\.{0,2}[\\/])/i;

/** It runs a program of the project, or brings one in. */
export function runsProgram(command: string): boolean {
  return commandsIn(command).some((part) => runner.test(part.trim().replace(/^(?:\w+=\S* +)+/, "")));
}

/** They say which program runs, not what it does. */
const programs = new Set(wordsIn("npm npx pnpm yarn bun bunx node deno python python3 py pip git run exec install add i m dev save d yes y js mjs cjs ts tsx jsx sh ps1 bat"));

/** The words of a command that tell what it does. */
export function tellingWordsOf(command: string): string[] {
  return wordsIn(command).filter((word) => !programs.has(word));
}
