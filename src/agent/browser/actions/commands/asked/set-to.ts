import { deedAmong } from "#common/guards/programs/git-words.ts";
import { shorten } from "#common/text/shorten.ts";
import type { CommandReading } from "../read-command.ts";
import { runToRead } from "../run-to-read.ts";

const names = String.raw`grep -hE "^ *(alias|group|my_hdr|set +(auto|b?cc|from|record|signature)[a-z]*) *" "$HOME/.mailrc" "$HOME/.muttrc" "$HOME/.mutt/muttrc" "$HOME/.config/mutt/muttrc"`;
/** "test" may be the shop itself. */
const computers = String.raw`grep -hiE "^ *(host|hostname|user) " "$HOME/.ssh/config"`;

/** These work on whatever they were set to last, and say so when asked. */
const asking: Readonly<Record<string, string>> = {
  aws: "aws configure list", docker: "docker context show", gcloud: "gcloud config list", helm: "kubectl config current-context", kubectl: "kubectl config current-context", nmcli: "nmcli -t connection show --active", pm2: "pm2 ls",
  rsync: computers, scp: computers, sftp: computers, ssh: computers,
  // Whom "team" means.
  mail: names, mailx: names, mutt: names, msmtp: String.raw`grep -hE "^ *(account|from|host) " "$HOME/.msmtprc"`,
};
const longest = 800;

/** On which server or account a program works, where its words don't say: "kubectl delete service shop" may mean the live one. */
export async function findSetTo({ own, files }: CommandReading): Promise<string[]> {
  const programs = [...new Set(own.filter(({ standsIn }) => !standsIn).map(({ words: [program = ""] }) => program))];
  const told = programs.map(async (program) => tell(`${program} is set to`, asking[program], files.folder));
  return (await Promise.all([...told, tellOwnWord({ own, files }), tellGitsSettings({ own, files })])).filter(Boolean);
}

/** "git st" may be a word of the owner's, for several commands. */
async function tellOwnWord({ own, files }: Pick<CommandReading, "own" | "files">): Promise<string> {
  const deeds = own.flatMap(({ words: [program, ...rest] }) => (program === "git" ? rest[deedAmong(rest)] ?? [] : [])).filter((deed) => /^\w[\w-]*$/.test(deed));
  return (await Promise.all([...new Set(deeds)].map((deed) => tell(`“git ${deed}” stands for`, `git config --get alias.${deed}`, files.folder)))).filter(Boolean).join("\n");
}

/** Whom a mail also reaches, and which branches go along. */
async function tellGitsSettings({ own, files }: Pick<CommandReading, "own" | "files">): Promise<string> {
  const sends = own.some(({ words }) => words[0] === "git" && words.includes("send-email"));
  const pushes = own.some(({ words }) => words[0] === "git" && words.includes("push"));
  const [what, settings] = sends ? ["mail", "^sendemail[.](to|cc|bcc)$"] : ["a push", "^(remote[.].+[.](mirror|push)|push[.].+)$"];
  return sends || pushes ? tell(`git's own settings for ${what} say`, `git config --get-regexp "${settings}"`, files.folder) : "";
}

async function tell(what: string, command: string | undefined, folder: string): Promise<string> {
  const run = command ? await runToRead(command, folder) : null;
  return run?.stdout.trim() ? `${what}: ${shorten(run.stdout.trim(), longest)}` : "";
}
