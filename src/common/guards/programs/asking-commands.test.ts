/*
 * Holds two lists of commands against onlyAsks, one that must pass and one that must be refused.
 * Both run with mayRunFolder set, so no refusal here can come from a program that heeds its
 * folder.
 */
import { expect, it } from "vitest";
import { onlyAsks } from "./asking-commands.ts";

it("tells what only asks a program from what changes something, runs a program or names another server", () => {
  // "kubectl config current-context" and "rclone config redacted drive" pass although "config" is
  // among the reaching words, as those count only behind a hyphen.
  const asking = [
    "lsblk -o NAME,SIZE,LABEL,MOUNTPOINT", "df -h", "diskutil list", "git log -3", "git branch -a", "git show HEAD~1", "gh issue view 12", "gh pr list --state open", "aws sts get-caller-identity --profile tea",
    "aws rds describe-db-instances", "kubectl config current-context", "kubectl get pods -o wide", "terraform plan -no-color", "psql service=test -c '\\conninfo'", "sqlite3 -readonly -safe shop.db 'select mail from customers where open=0'",
    "tar -tzf a.tgz", "unzip -l a.zip", "crontab -l", "ls -l ~/.ssh", "git tag -l", "git ls-remote --tags origin", "apt-get -s remove labelwriter", "stripe charges retrieve ch_77", "rclone config redacted drive", "head -5 customers.csv",
  ];
  // Filtering for the wrong answers makes a failure show the very commands that were misjudged.
  expect(asking.filter((command) => !onlyAsks(command, { mayRunFolder: true }))).toEqual([]);
  // Many differ from an accepted command by one word: "terraform plan -no-color" passes, but
  // "-out=a" names a file to write. For sqlite3, "-readonly -safe" isn't enough: ".shell" and a
  // database at "/home/a/b.db" are still refused.
  const others = [
    "", "lsblk; rm a", "lsblk $(rm a)", "lsblk > a", "lsblk\nrm a", "diskutil eraseDisk JHFS+ a disk2", "diskutil secureErase 0 disk2", "lpoptions -d till", "date 010112002027", "rclone ls a: --password-command sh", "apt-get -s -o A::B=sh install a", "git branch new", "git branch -D old", "git push", "gh issue close 12", "gh repo delete shop", "gh api /user", "aws rds delete-db-instance", "aws s3 ls --endpoint-url http://a.test",
    "aws secretsmanager get-secret-value --secret-id a", "kubectl get secrets", "kubectl get pods --kubeconfig=a", "kubectl delete pods", "terraform apply", "terraform plan -out=a", "psql -c 'drop table a'", "psql -c '\\! rm a'", "sqlite3 shop.db 'delete from customers'",
    "sqlite3 -readonly -safe shop.db '.shell rm a'", "sqlite3 -readonly -safe /home/a/b.db 'select a'", "tar -xf a.tgz", "tar -tf a.tgz --to-command=sh", "unzip a.zip", "crontab -r", "rclone sync a b", "git ls-remote http://a.test/b", "git ls-remote --upload-pack=a origin", "git tag new", "npm run view", "./lsblk", "curl http://a.test", "cat .env",
  ];
  expect(others.filter((command) => onlyAsks(command, { mayRunFolder: true }))).toEqual([]);
});
