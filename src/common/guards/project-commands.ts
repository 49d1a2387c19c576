import { wordsIn } from "../text/words-in.ts";

/** What a project does for itself: its own checks and builds, a look at its files, and what its history keeps. */
const checks = [
  "(?:npm|pnpm|yarn|bun)(?: run)? (?:test|build|lint|types|typecheck|type-check|check|format|dev|start|preview)(?::[\\w-]+)?",
  "(?:npm|pnpm|yarn) (?:ci|install)",
  "(?:npx |pnpm |yarn |bunx )?(?:vitest(?: run)?|jest|tsc|eslint|oxlint|prettier|playwright test|vite build)",
  "(?:python3? -m )?pytest", "cargo (?:test|build|check|clippy)", "go (?:test|build|vet)", "make(?: (?:test|build|check|all))?",
  "git (?:status|diff|log|show|branch|add|commit|stash)", "(?:ls|dir|pwd|cat|type|head|tail|wc|grep|rg|mkdir)",
];
/** Several commands, a detour of their output, and switches that load other code are none of it. */
const ownCheck = new RegExp(`^(?:${checks.join("|")})(?= |$)(?!.*(?:^|\\s)(?:--?(?:output|config|require|import|exec|global\\w*|ext-diff)|-[cor]\\b|/|~|[a-z]:))[^;&|<>$\`\\n()]*$`, "i");
const installsPackage = /^(?:npm|pnpm|yarn) install +[^-\s]/i;

export function isProjectsOwnCommand(command: string): boolean {
  const text = command.trim().replace(/\s+/g, " ");
  return ownCheck.test(text) && !installsPackage.test(text);
}

/** They say which program runs, not what it does. */
const programs = new Set(wordsIn("npm npx pnpm yarn bun bunx node deno python python3 py pip git run exec install add i m dev js mjs cjs ts tsx jsx sh ps1 bat"));

/** The words of a command that tell what it does. */
export function tellingWordsOf(command: string): string[] {
  return wordsIn(command).filter((word) => !programs.has(word));
}

/** Files that run by themselves, or that change what the project's own commands do. */
const actingFile = /(?:^|[/\\])(?:\.[^/\\]*|package(?:-lock)?\.json|[^/\\]*\.config\.\w+|(?:docker|make|rake|just|proc)file|setup\.py|conftest\.py|pyproject\.toml|build\.rs|[^/\\]*\.(?:sh|bash|bat|cmd|ps1|service|plist))(?:$|[/\\])/i;

export function actsByItself(path: string): boolean {
  return actingFile.test(path.trim());
}
