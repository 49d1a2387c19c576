/** Where programs read their passwords and keys from: ".env", ".env.local", "production.env". */
export function isEnvFile(path: string): boolean {
  return /(?:^|[\\/])(?:\.env[^\\/]*|[^\\/]+\.env)[\\/.]*$/i.test(path);
}

/** The same files as patterns for git, to be left out. */
export const withoutEnvFiles = [":(exclude,glob,icase)**/.env*", ":(exclude,glob,icase)**/*.env"];

/** A quoted value in them, which may have several lines. For patterns with the flag "m". */
export const quotedEnvValue = /(?:'[^']*'|"(?:\\.|[^"\\])*"|`[^`]*`)(?=[ \t]*(?:#.*)?$)/.source;
