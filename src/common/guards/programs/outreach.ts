/**
 * Says in words what a command reaches beyond the project, or "" if no pattern fits. Addresses of
 * this computer's own servers are blanked out first, so that they don't count as another computer.
 * A download handed to an interpreter is looked for next, and only then the list of ways, whose
 * first match gives the answer.
 */
const local = /(?:https?:\/\/)?(?:localhost|127\.0\.0\.1|0\.0\.0\.0|\[::1\])(?::\d+)?[^\s"'|;&]*/gi;
/**
 * In characters. A longer command isn't searched at all and gets an answer of its own, so the
 * patterns below never run over it.
 */
const longestCommand = 20_000;
const ways: readonly (readonly [RegExp, string])[] = [
  [/(?:^|[\s"'=<>:])(?:~|\$\{?home\b|%userprofile%|%appdata%|\.\.(?=[\\/\s"']|$)|\/(?:etc|home|usr|var|root|opt|srv|mnt|media|tmp|proc|sys|users|library|applications|volumes|private)(?=[\\/\s"']|$)|[a-z]:\\)|[\\/]\.\.(?=[\\/\s"']|$)/i, "files outside the project"],
  [/(?:^|[\s;&|(])(?:sudo|doas|su|systemctl|launchctl|crontab|schtasks|reg|setx|chsh|useradd|usermod|passwd|at)(?:\.exe)? |\bgit +config\b.*--(?:global|system)\b|\bnpm +config +set\b/i, "settings of this computer"],
  [
    /\bgit\b(?!.* --get)(?:.* config| -c) .*(?:core\.(?:hookspath|pager|editor|fsmonitor|sshcommand|askpass|attributesfile)|\b(?:alias|credential|filter|include)\.|\w+\.\S*(?:command|driver|helper|program|textconv))|(?:>|\b(?:chmod|cp|install|ln|mv|tee|touch) ).*\.(?:git[\\/]|husky)|\bhusky +(?:add|init|install)\b|\bnpm +pkg +set +scripts/i,
    "programs that start by themselves",
  ],
  [/\b(?:(?:NODE_OPTIONS|RUBYOPT|PERL5OPT)=["']?[^"';&|]*(?:-r|--require|--import|--loader)\b|(?:LD_PRELOAD|DYLD_\w+|BASH_ENV|PYTHONSTARTUP)=)/, "into the programs that it starts"],
  [/(?:^|[\s;&|(])(?:curl|wget|nc|ncat|telnet|ssh|scp|sftp|rsync|ftp|invoke-webrequest|invoke-restmethod|iwr|irm)(?:\.exe)? .*(?:\/\/|@|\.\w)|\bgit +(?:push|clone|fetch|pull|remote)\b.*(?::\/\/|@)/i, "another computer"],
  [/\bgit +push\b|\b(?:npm|yarn|pnpm|cargo|docker|podman|twine|gh|vercel|netlify|firebase|fly|wrangler)\b.* ?\b(?:publish|push|upload|deploy|release)\b/i, "what others can see"],
];

/** What a command reaches beyond the project and this computer's own web servers, in words; "" for nothing. */
export function findOutreach(command: string): string {
  if (command.length > longestCommand) return "more than can be checked here";
  // A space takes the place of each address, so the words around it stay apart: "curl
  // localhost:3000/a" keeps only "curl", and none of the ways fits.
  const text = command.replace(local, " ").replaceAll("/dev/null", " ");
  // What is fetched from a server of the project's may be run all the same.
  const isRun = /\|\s*(?:sudo )?(?:ba|z|da|k)?sh\b|\|\s*(?:node|python3?|perl|ruby|iex)\b/i.test(text) && /\b(?:curl|wget|iwr|irm)\b/i.test(text);
  return isRun ? "a program from elsewhere" : (ways.find(([pattern]) => pattern.test(text))?.[1] ?? "");
}
