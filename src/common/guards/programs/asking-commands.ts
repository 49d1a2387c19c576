import { isFreeCommand } from "./free-commands.ts";
import { tameWordsOf } from "./known-programs.ts";
import { plainWordsOf } from "./plain-words.ts";

/** They name another server, a file to write, or a program to start. */
const reaching = /^--?(?:chdir|config|endpoint-url|exec|host|kubeconfig|out|password-command|registry|require|server|ssh|upload-pack|web)(?==|$)/;

/** Whether a command only asks a program for something, such as which disk or account is meant. It changes nothing, but may ask a server. */
export function onlyAsks(command: string, { mayRunFolder }: { mayRunFolder: boolean }): boolean {
  if (isFreeCommand(command)) return true;
  const [program = "", ...rest] = plainWordsOf(command.trim());
  const { asks, heedsFolder } = tameWordsOf(program);
  return (mayRunFolder || !heedsFolder) && asks?.test(rest.join(" ")) === true && !rest.some((word) => reaching.test(word));
}
