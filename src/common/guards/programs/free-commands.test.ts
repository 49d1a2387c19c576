import { expect, it } from "vitest";
import { isQuick } from "../../../../tests/is-quick.ts";
import { isFreeCommand, readFreeCommand } from "./free-commands.ts";

const free = [
  "ls", "ls -la", "ls -1 src docs/", "dir src", "pwd", "cat README.md", "cat ./src/a.ts src\\b.ts", "type package.json", 'cat "My notes/tea (old).md"', "cat 'app/[id]/page.tsx'",
  "cat größe.md 値段.md", "head -20 a.csv", "head -n 20 a.csv", "head -n20 -q a b", "tail -n +5 a.csv", "wc -l src/a.ts", "wc -l < src/a.ts", "grep -c '<' a.html", "du -sh node_modules", "du -h -d 1 .", "diff -u a.ts b.ts",
  "tree", "tree -L 2 -I 'node_modules|dist' src", "\n ls \n",
  "grep -rn priceOf src", "grep -rn 'return > 30; $x && rm *' src --include='*.ts'", 'grep -rnE "a|b{2}" --include=*.ts .', "grep -A 3 -B2 price a.ts", "grep -c '' a.csv", "grep '.env' src/a.ts",
  "head -5 customers.csv | cut -d, -f1", "cut -d';' -f2,3 a.csv | sort -t '|' -k2,2n -u | uniq -c | sort -rn | head", "find . -name '*.csv' -not -path './old/*' -size -2", "find src -type f | wc -l", "cat a.csv | tr -d '\"' | grep -v '|'",
  "awk -F, '$3 > 100 {n += $2; print $1 \",\" n}' a.csv", "sed -n '10,20p' a.ts", "git ls-files -o --exclude-standard | grep csv",
  "git status --short && git diff", "git status; git diff --stat; ls -la", "git status", "git status -sb", "git diff", "git diff --stat HEAD~2", "git diff main..prices -- src/a.ts", "git diff HEAD^ --name-only", "git log", "git show HEAD~1 --stat", "git log --oneline -5", "git log -p -n 2 src/a.ts", 'git log --since="2 weeks ago" --author=Ana',
];
it("finds the commands that only show something", () => {
  expect(free.filter((command) => !isFreeCommand(command))).toEqual([]);
  expect(["", ".", "src", "./src/", "..", "/work/other", "C:\\other", "src/../..", ".git", "~"].filter((cwd) => isFreeCommand("ls", cwd))).toEqual(["", ".", "src", "./src/"]);
});

it.each<[why: string, commands: string[]]>([
  ["nothing, or another program", [
    "", " ", "rm a", "node a.js", "npm test", "LS", "./ls", "/bin/ls", "bin/cat a", "ls.exe", "'ls -la'", "constructor", "cd src", "find . -delete", "sort a -o b", "uniq a b", "less a", "env", "xargs", "sudo ls", "echo a",
    "git", "git push", "git branch new", "git show HEAD:.env", "git show HEAD:a", "git -c core.pager=sh log", "git --exec-path=x status", "git --git-dir=x status", "git difftool", "git  ", "git checkout a",
  ]],
  ["a second command", [
    "git status && rm a", "ls; ls | sh", "ls;", "ls && ", "ls & ls", "ls &&& ls", "cat 'a ; ls ; b'", "cd src && ls", "ls\nrm -r src", "ls\r\nrm a", "ls\rrm a", "ls\u2028rm a", "ls\u0085rm a", "ls\0rm a", "ls\vrm a", "ls;rm a", "ls ; rm a", "ls & rm a", "ls&&rm a", "ls || rm a", "ls | sh", "ls |& sh", "cat a\\\nrm b", "cat 'a\nb'", 'grep "a\nrm b" c',
    "cat $(rm a)", "cat `rm a`", 'cat "$(rm a)"', 'cat "`rm a`"', "cat <(rm a)", "(rm a)", "{ ls; }", "ls #a", "!ls", "!!", "ls !$", "^ls^rm",
  ]],
  ["written files", ["ls > a", "ls >a", "ls>>a", "ls 2>a", "ls &>a", "cat <<a", "cat < .env", "ls 2>&1", "tree -o a", "tree -R -L 1", "git diff --output=a", "git diff --output a", "git log --output=a", "git diff --outp=a"]],
  ["programs that may write, run or read more", [
    "find . -exec rm {} +", "find . -name a -delete", "find . -fprint a", "find . -fls a", "find -L .", "find .. -name a", "find '(' -name a ')' -print", "ls | sort -o a", "ls | sort -uo a", "ls | sort -T a", "ls | uniq - a", "ls | tee a", "ls | xargs rm", "ls | sed -n 'w a'", "sed -i 1,2p a", "sed -n '1,2p;w b' a", "sed 1e a",
    "awk '{system($1)}' a", "awk '{print > $1}' a", "awk '{print | \"sh\"}' a", "awk '{while ((getline l < \"/etc/passwd\") > 0) n++}' a", "awk 'BEGIN {ARGV[1]=\"/etc/passwd\"}' a", "awk 'BEGIN {print ENVIRON[\"KEY\"]}'", "awk -f a b", "awk '{print}' /etc/passwd", "cut -f1 .env", "ls |", "| ls", "ls | | ls",
  ]],
  ["what a shell fills in", [
    "cat $HOME/a", "cat ${a}", 'cat "$a"', "cat %USERPROFILE%", 'cat "%APPDATA%"', "cat !a!", "cat *", "cat .*", "cat s?c/a", "cat [.]env", "cat {a,.env}", "cat {.env,a}", "cat a^b", "cat a,.env", "cat a=b", "cat ~", "cat ~ana/a", "ls -l*",
    "A=1 ls", "PATH=. ls", "LD_PRELOAD=./a ls", "IFS=a ls", "ls=1", "cat a'b'", "cat 'a'b", "cat 'a", 'cat "a', "l's'", 'l""s', "l\\s", "c^at a", "cat $'a'", 'cat $"a"', 'cat "a\\"', "cat a''",
  ]],
  ["other folders", [
    "cat /etc/passwd", "ls /", "ls ..", "cat ../a", "cat src/../../a", "cat src\\..\\..\\a", "cat ..\\a", "ls ~", "cat ~/a", "cat C:\\a", "cat c:a", "type C:/a", "cat \\\\server\\a", "cat //server/a", "cat file:a", "cat a:stream", "dir /s", "cat '/etc/passwd'", 'cat " /etc"', "cat -- /etc/passwd", "cat -- -a",
    "git diff /etc/passwd a", "git diff --no-index a b", "git diff -- ../a", "git log -- /a", "git diff a/../../b", "git diff HEAD:a", "git diff ':(top)a'", "grep -f a b", "grep -f/etc/passwd b", "grep '-f/etc/passwd' b", "grep a /etc/passwd", "grep -r a ..", "du --files0-from=a", "wc --files0-from=a",
  ]],
  ["links that lead out", ["ls -L", "ls -RL src", "ls -H a", "grep -R a src", "grep --dereference-recursive a", "tree -l", "du -L"]],
  ["hidden files, and keys", [
    "cat .env", "cat ./.env", "cat src/.env.local", "ls .git", "cat .git/config", "ls src/.ssh/", "grep KEY .env", "cat production.env", "cat PRODUCTION.ENV", "head certs/server.key", "cat id_rsa", "cat credentials.json", 'cat ".env"', "cat src\\.env", "cat \\.env", "git diff .env", "git diff -- .env", "git log -p -- src/.env", "git diff a/.env~1", "git diff HEAD..a/..b", "git diff .env..a",
  ]],
  ["programs that a switch starts", ["diff -l a b", "sort --compress-program=a b", "git diff --ext-diff", "git log --ext-diff", "git diff --textconv", "git log --show-signature", "git log --format=%G?", "git log --pretty=%GG", "git status -v", "git log -L:a:b", "grep --pre a b", "tail -f a", "tail --follow a"]],
  ["switches that take the next word along", ["grep -r a --include b", "grep -re a b", "tree -I", "tree -I -o a", "head -n a", "head -n", "git log --author a", "git log --since a", "grep -m"]],
  ["signs that nobody sees, or that look like others", [
    "ls\u200b", "\u200bls", "ls\u00a0-la", "ls\u3000a", "cat a\u202eb", "cat \u00ada", "cat \u115f", "сat a", "ｌs", "cat ．env", "cat ．．／a", "cat a․env", "cat a／b", "cat production.ｅnv", "cat id_rſa", "ls ；rm", "cat a\u{e0041}", "cat \ud800", "ls –la", "cat ‘a’", "cat “a b”",
  ]],
])("looks at %s", (_, commands) => {
  expect(commands.filter((command) => isFreeCommand(command))).toEqual([]);
});

it("takes words for what the program takes them for", () => {
  expect(readFreeCommand("grep -rn 'a  b' src --include='*.ts' -A 3 docs")).toEqual({
    program: "grep", switches: ["-rn", "--include=*.ts", "-A", "3"], operands: ["a  b", "src", "docs"], paths: ["src", "docs"],
  });
  expect(readFreeCommand("git diff HEAD -- a.ts --stat")).toBeNull();
});

it.each(["ls ", " ", "'", "a", "'a' ", "-", "--a=", "a.", "~", "1", "/"])("reads much of %j quickly", (piece) => {
  expect(isQuick(() => isFreeCommand(`git diff ${piece.repeat(200_000 / piece.length)}`))).toBe(true);
  expect(isQuick(() => isFreeCommand(`git diff ${piece.repeat(900 / piece.length)}$`))).toBe(true);
});
