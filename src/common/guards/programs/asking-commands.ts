import { isFreeCommand, plainWordsOf } from "./free-commands.ts";

/** By which words a program only tells something. What would print a key or a password is missing, and so is what writes a file. */
const asking: readonly (readonly [programs: string, words: RegExp])[] = [
  ["apt-get", /^-s (?:autoremove|install|purge|remove|upgrade)(?: \w[\w.+-]*)*$/],
  ["aws", /^(?:configure list|s3 ls|sts get-caller-identity|[a-z0-9-]+ (?:describe|list)-[a-z-]+)(?= |$)/],
  ["az", /^(?:account show|[a-z-]+(?: [a-z-]+)? list)(?= |$)/],
  ["brew dpkg", /^(?:info|list|-l|-s)(?= |$)/],
  ["df findmnt lpstat lsblk lsusb", /^/],
  ["crontab", /^-l$/],
  ["date", /^(?:-d [\w :+-]+?)?(?: ?\+[\w%:-]+)?$/],
  ["diskutil", /^(?:info|list)(?= |$)/],
  ["docker podman", /^(?:images|ps|context (?:ls|show)|(?:compose|container|image|network|volume) ls|compose (?:images|ps))(?= |$)/],
  ["fly flyctl", /^(?:status|apps list|auth whoami)(?= |$)/],
  ["gcloud", /^(?:config list|[a-z-]+(?: [a-z-]+){0,2} list)(?= |$)/],
  ["gh glab", /^(?:issue|label|mr|pr|release|repo|run|workflow) (?:diff|list|status|view)(?= |$)/],
  ["git", /^(?:branch(?: -(?:[arv]+|-list|-show-current))*|reflog(?: -\d+)?|rev-parse --show-toplevel|remote(?: -v)?|stash list|tag(?: -l)?|ls-remote(?: --\w+)* \w+|worktree list|config --get(?:-regexp)? \S+)$/],
  ["himalaya", /^(?:account|envelope|folder) list(?= |$)/],
  ["heroku", /^(?:apps|apps:info|auth:whoami|domains|ps|releases)(?= |$)/],
  ["helm", /^(?:history|list|status)(?= |$)/],
  ["kubectl", /^(?:cluster-info$|config (?:current-context|get-contexts)$|get (?:all|deployments?|ingress|jobs?|namespaces?|nodes?|pods?|pvc?|services?)(?= |$))/],
  ["atq lsof mailq ps", /^[\w :-]*$/],
  // Only names.
  ["ls", /^(?:-[\w]+ )*(?:~|\.\.)?[\w./-]*$/],
  ["netlify vercel", /^(?:list|ls|status|whoami)(?= |$)/],
  ["npm pnpm yarn", /^(?:config get registry|info|owner ls|view|whoami)(?= |$)/],
  ["pgrep", /^-a?f?a? \S+$/],
  ["pm2", /^(?:list|ls|status)$/],
  ["psql", /^(?:[\w=.-]+ )*-c \\(?:conninfo|d|dt|l)$/],
  ["rclone", /^(?:about|config redacted|listremotes|ls|lsd|lsf|lsl|size)(?= |$)/],
  ["redis-cli", /^(?:--scan|dbsize|info|(?:exists|get|hgetall|llen|ttl|type) \S+)$/i],
  ["sqlite3", /^-readonly -safe (?!\S*(?:\/\.|Library|AppData))[~\w][\w./-]* (?:select |\.schema|\.tables)/i],
  ["stripe", /^[a-z_]+ (?:list|retrieve)(?= |$)/],
  ["systemctl", /^(?:--user )?(?:cat|list-timers|list-units|status)(?= |$)/],
  ["tar", /^-?t[vzjJ]*f [\w.~/-]+$/],
  ["terraform tofu", /^(?:plan|show|state list)(?= |$)/],
  ["which", /^[\w.-]+$/],
  ["wmctrl", /^-l$/],
  ["xdotool", /^(?:get\w+ ?)+$/],
  ["wp", /^[a-z-]+ (?:get|list)(?= |$)/],
  ["unzip", /^-l [\w.~/-]+$/],
];
const orders = new Map(asking.flatMap(([programs, words]) => programs.split(" ").map((program) => [program, words] as const)));

/** They name another server, a file to write, or a program to start. */
const reaching = /^--?(?:chdir|config|endpoint-url|exec|host|kubeconfig|out|password-command|registry|require|server|ssh|upload-pack|web)(?==|$)/;

/** By the settings and files of the folder, they start programs, or send a key elsewhere: one of others could do anything. */
const runsFolder = /^(?:git|npm|pnpm|terraform|tofu|wp|yarn)$/;

/** Whether a command only asks a program for something, such as which disk or account is meant. It changes nothing, but may ask a server. */
export function onlyAsks(command: string, { mayRunFolder }: { mayRunFolder: boolean }): boolean {
  if (isFreeCommand(command)) return true;
  const [program = "", ...rest] = plainWordsOf(command.trim());
  return (mayRunFolder || !runsFolder.test(program)) && orders.get(program)?.test(rest.join(" ")) === true && !rest.some((word) => reaching.test(word));
}
