/** By section, what git writes there itself. Any other setting may start a program, or change which branches a fetch writes over. */
const usual: Readonly<Record<string, RegExp>> = {
  core: /^(?:bare|filemode|ignorecase|logallrefupdates|precomposeunicode|repositoryformatversion|symlinks) = (?:0|false|true)$/,
  remote: /^(?:url = (?:https?:\/\/|ssh:\/\/|git@|\/)\w\S*|fetch = \+refs\/heads\/\*:refs\/remotes\/[\w.-]+\/\*)$/,
  branch: /^[\w-]+ = /,
  user: /^(?:email|name) = /,
};

/** Whether a repository's own settings leave to git what a fetch does. Undefined where they stand elsewhere. */
export function areUsualSettings(config: string | undefined): boolean {
  let section = "";
  return config !== undefined && config.split("\n").map((line) => line.trim()).filter(Boolean).every((line) => {
    const [, begun] = /^\[(\w+)(?: "[^"\\]*")?\]$/.exec(line) ?? [];
    section = begun ?? section;
    return begun ? Object.hasOwn(usual, begun) : usual[section]?.test(line) === true;
  });
}
