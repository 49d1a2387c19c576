function named(names: string): RegExp {
  return new RegExp(`^(?:${names.replaceAll(" ", "|")})$`);
}

/** They read, move and delete files, but run none of them. */
export const handlesFiles = named(
  "\\[ basename cat chmod chown cmp cp cut date df diff dir dirname du echo false file grep gzip head kill ln ls lsof mkdir mv open printf ps pwd read realpath rg rm rmdir rsync sed "
  + "sleep sort stat tail tar tee test touch tr tree true type uniq unzip wc which whoami zip "
  + "case done esac exit export fi for function local return set shift trap unset wait",
);
/** Of the project's files, they run only those that are named for it, such as their own settings. */
const runsOnlyNamed = named("biome black crontab curl eslint flake8 gh git mypy oxlint prettier pyright ruff stylelint tsc vite vue-tsc wget");

/** They work on no code, or leave that to the next one. */
const takesNoSettings = named("bun crontab curl gh git gmake just make npm pnpm wget yarn");

/** Whether a program may go by settings that no word names, such as those of what it builds with. */
export function takesSettings(program: string): boolean {
  return !handlesFiles.test(program) && !takesNoSettings.test(program);
}

export function findsNoFiles(program: string): boolean {
  return handlesFiles.test(program) || runsOnlyNamed.test(program);
}

export const interpreters = /^(?:node(?:js)?|deno|bun|tsx|ts-node|py(?:thon[\d.]*)?|ruby|php|perl|lua|(?:ba|da|z|fi)?sh|pwsh|powershell|source|\.)$/;
