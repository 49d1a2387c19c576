import { execFile } from "node:child_process";
import { homedir } from "node:os";
import { findSystemProgram } from "../../programs/find-program.ts";

/** What may run behind it, and where. */
interface FencedRun {
  command: string;
  cwd: string;
  /** The only folder that it can change. */
  place: string;
  /** The folder of its programs. */
  path: string;
}

type Fence = (run: FencedRun) => { program: string; args: string[] };

/** Of the computer, it finds only the system's own programs there, and no network. */
const closeOnLinux = `
set -e
root="$1/root"
mkdir "$root"
mount -t tmpfs none "$root"
for name in bin sbin lib lib32 lib64 libx32 usr; do
  if [ -L "/$name" ]; then cp -P "/$name" "$root/$name"
  elif [ -d "/$name" ]; then
    mkdir "$root/$name"
    mount --rbind "/$name" "$root/$name"
    mount -o remount,bind,ro "$root/$name" || [ ! -w "$root/$name" ]
  fi
done
mkdir -p "$root$1" "$root/dev" "$root/tmp"
touch "$root/dev/null"
mount --bind /dev/null "$root/dev/null"
mount --bind "$1" "$root$1"
exec chroot "$root" /bin/sh -c "$2" sh "$1" "$3" "$4" "$5"`;

/** A file that is there once the command has begun. */
export const begun = "begun";

/** With nothing of the owner's surroundings: keys may stand there, and names of programs. */
const begin = `cd "$2" && : > "$1/${begun}" && exec /usr/bin/env -i PATH="$3" HOME="$2" /bin/sh -c "$4"`;

/** The last rule that fits counts. */
const rulesOnMac = (place: string) => `(version 1)(allow default)(deny network*)(deny file-write*)(deny file-read-data (subpath ${JSON.stringify(homedir())}))
(allow file-read* file-write* (subpath ${JSON.stringify(place)}))(allow file-write* (literal "/dev/null"))`;

let found: Promise<Fence | null> | undefined;

/** Something behind which a command may do whatever it wants; null on a computer that has none. */
export function findFence(): Promise<Fence | null> {
  return (found ??= process.platform === "linux" ? findOnLinux() : Promise.resolve(process.platform === "darwin" ? fenceOnMac : null));
}

/** Some systems let nobody but their manager set one up. */
async function findOnLinux(): Promise<Fence | null> {
  const program = findSystemProgram("unshare");
  const apart = ["--user", "--map-root-user", "--mount", "--net", "--ipc", "--pid", "--fork", "--kill-child"];
  const isAllowed = program !== null && (await new Promise<boolean>((resolve) => execFile(program, [...apart, "true"], (error) => resolve(!error))));
  return isAllowed ? ({ command, cwd, place, path }) => ({ program, args: [...apart, "/bin/sh", "-c", closeOnLinux, "sh", place, begin, cwd, path, command] }) : null;
}

const fenceOnMac: Fence = ({ command, cwd, place, path }) => ({
  program: "/usr/bin/sandbox-exec", args: ["-p", rulesOnMac(place), "/bin/sh", "-c", begin, "sh", place, cwd, path, command],
});
