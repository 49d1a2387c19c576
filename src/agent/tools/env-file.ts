const hidden = "•••";
/** Old ones are often left as comments. */
const assignment = /^([ \t#]*(?:export[ \t]+)?(\w+)[ \t]*=[ \t]*)(?=\S)(?:'[^']*'|"(?:\\.|[^"\\])*"|.*)/gm;
const secretName = /key|secret|token|pass|pwd|credential|private|_ur[il]$|dsn/i;

/** Where programs read their passwords and keys from. */
export function isEnvFile(path: string): boolean {
  return /(?:^|[\\/])\.env[^\\/]*$/i.test(path);
}

/** The file as a model may read it: which secrets there are, but none of them. */
export function hideEnvSecrets(text: string): string {
  return text.replace(assignment, (whole, start: string, name: string) => (secretName.test(name) ? start + hidden : whole));
}

/** Written back, it would take the place of the secrets. */
export function holdsHiddenSecret(text: string): boolean {
  return text.includes(hidden);
}
