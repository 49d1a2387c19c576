import { counted } from "#common/text/counted.ts";
import { shorten } from "#common/text/shorten.ts";
import type { CommandReading } from "./read-command.ts";
import { runToRead } from "./run-to-read.ts";

const [mostJobs, longestJob] = [20, 120];

/** "echo '0 3 * * * sh backup.sh' | crontab -" puts this one in place of all jobs that were there. */
export async function findReplacedJobs({ own, files }: CommandReading): Promise<string[]> {
  if (!own.some(({ words: [program, ...rest], standsIn }) => program === "crontab" && !standsIn && !rest.some((word) => /^-[elu]/.test(word)))) return [];
  const run = await runToRead("crontab -l", files.folder);
  const jobs = run?.exitCode === 0 ? run.stdout.split("\n").filter((line) => /^[^#]/.test(line)) : [];
  const shown = jobs.slice(0, mostJobs).map((line) => shorten(line, longestJob));
  return jobs.length > 0 ? [`the jobs that stand there now, and go: ${counted(jobs.length, "line")}\n${shown.join("\n")}`] : [];
}
