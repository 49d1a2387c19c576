/** The same files as patterns for git, to be left out. */
export const withoutEnvFiles = [":(exclude,glob,icase)**/.env*", ":(exclude,glob,icase)**/*.env"];

/** Where programs read their passwords and keys from: ".env", ".env.local", "production.env". */
export function isEnvFile(path: string): boolean {
  return /(?:^|[\\/])(?:\.env[^\\/]*|[^\\/]+\.env)[\\/.]*$/i.test(path);
}
