/** Where programs read their passwords and keys from, beside other settings: ".env", ".env.local", "production.env", ".npmrc". ".environment.ts" is code. */
export function isEnvFile(path: string): boolean {
  return /(?:^|[\\/])(?:\.env(?!ironment\.[cm]?[jt]sx?$)[^\\/]*|[^\\/]+\.env|\.npmrc|\.pypirc)[\\/.]*$/i.test(path);
}

/** The same files as patterns for git, to be left out. */
export const withoutEnvFiles = [":(exclude,glob,icase)**/.env*", ":(exclude,glob,icase)**/*.env", ":(exclude,glob,icase)**/.npmrc", ":(exclude,glob,icase)**/.pypirc"];

/** Keys and logins, with nothing beside them that a model could need. */
export function holdsOnlySecrets(path: string, text: string): boolean {
  return /(?:^|[\\/])\.(?:git-credentials|netrc|pgpass)$/i.test(path) || /^\s*-----BEGIN [A-Z ]*PRIVATE KEY/.test(text);
}

/** A quoted value in them, which may have several lines. For patterns with the flag "m". */
export const quotedEnvValue = /(?:'[^']*'|"(?:\\.|[^"\\])*"|`[^`]*`)(?=[ \t]*(?:#.*)?$)/.source;

/** So the makers of frameworks call what their builds write into the page itself. */
const publicName = /^(?:NEXT_PUBLIC|NUXT_PUBLIC|EXPO_PUBLIC|PUBLIC|VITE|REACT_APP|VUE_APP|GATSBY|STORYBOOK)_/;

/** Whether everybody who opens the app can read a variable of this name. */
export function isPublicVariable(name: string): boolean {
  return publicName.test(name);
}
