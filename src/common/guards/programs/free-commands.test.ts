import { expect, it } from "vitest";
import { isQuick } from "../../../../tests/is-quick.ts";
import { isAddingCommand, isFreeCommand, readsForChanges } from "./free-commands.ts";
import { readTameCommand } from "./tame-commands.ts";

const free = [
  "ls", "ls -la", "ls -1 src docs/", "dir src", "pwd", "cat README.md", "cat ./src/a.ts src\\b.ts", "type package.json", 'cat "My notes/tea (old).md"', "cat 'app/[id]/page.tsx'",
  "cat größe.md 値段.md", "head -20 a.csv", "head -n 20 a.csv", "head -n20 -q a b", "tail -n +5 a.csv", "wc -l src/a.ts", "wc -l < src/a.ts", "grep -c '<' a.html", "du -sh node_modules", "du -h -d 1 .", "diff -u a.ts b.ts",
  "tree", "tree -L 2 -I 'node_modules|dist' src", "\n ls \n",
  "grep -rn priceOf src", "grep -rn 'return > 30; $x && rm *' src --include='*.ts'", 'grep -rnE "a|b{2}" --include=*.ts .', "grep -A 3 -B2 price a.ts", "grep -c '' a.csv", "grep '.env' src/a.ts",
  "head -5 customers.csv | cut -d, -f1", "cut -d';' -f2,3 a.csv | sort -t '|' -k2,2n -u | uniq -c | sort -rn | head", "find . -name '*.csv' -not -path './old/*' -size -2", "find src -type f | wc -l", "cat a.csv | tr -d '\"' | grep -v '|'",
  "awk -F, '$3 > 100 {n += $2; print $1 \",\" n}' a.csv", "sed -n '10,20p' a.ts", "git ls-files -o --exclude-standard | grep csv",
  "uptime", "df -h", "df -h /", "free -m", "uname -a", "which node npm", "lsof -i :3000", "lsof -nP -iTCP:3000 -sTCP:LISTEN", "lsof -ti:3000", "date '+%F'", "ss -ltnp | grep 3000 || echo nobody", "ls src 2>/dev/null || echo '--- none'", "git status 2>&1",
  "jq '.scripts | keys' package.json", "sha256sum a.zip", "git branch -a", "git rev-parse --abbrev-ref HEAD", "git status --short && git diff", "git status; git diff --stat; ls -la", "git status", "git status -sb", "git diff", "git diff --stat HEAD~2", "git diff main..prices -- src/a.ts", "git diff HEAD^ --name-only", "git log", "git show HEAD~1 --stat", "git log --oneline -5", "git log -p -n 2 src/a.ts", 'git log --since="2 weeks ago" --author=Ana',
];
it("finds the commands that only show something", () => {
  expect(free.filter((command) => !isFreeCommand(command))).toEqual([]);
  expect(["", ".", "src", "./src/", "..", "/work/other", "C:\\other", "src/../..", ".git", "~"].filter((cwd) => isFreeCommand("ls", cwd))).toEqual(["", ".", "src", "./src/"]);
});

it.each<[why: string, commands: string[]]>([
  ["nothing, or another program", [
    "", " ", "rm a", "node a.js", "npm test", "LS", "./ls", "/bin/ls", "bin/cat a", "ls.exe", "'ls -la'", "constructor", "cd src", "find . -delete", "sort a -o b", "uniq a b", "less a", "env", "xargs", "sudo ls", "ps aux", "hostname tea", "date 0101",
    "ss -K dst 10.0.0.1", "ss dst ann.thief.test", "lsof -i@ann.thief.test", "lsof -i @ann.thief.test:80", "ls /net/ann.thief.test", "df /net/ann.thief.test", "ss -D a", "lsof -r", "free -s 1", "npm test", "git branch tea", "git fetch", "git constructor", "git switch tea", "git tag -d a",
    "git", "git push", "git branch new", "git show HEAD:.env", "git show HEAD:a", "git -c core.pager=sh log", "git --exec-path=x status", "git --git-dir=x status", "git difftool", "git  ", "git checkout a",
  ]],
  ["a second command", [
    "git status && rm a", "ls; ls | sh", "ls;", "ls && ", "ls & ls", "ls &&& ls", "cat 'a ; ls ; b'", "cd src && ls", "ls\nrm -r src", "ls\r\nrm a", "ls\rrm a", "ls\u2028rm a", "ls\u0085rm a", "ls\0rm a", "ls\vrm a", "ls;rm a", "ls ; rm a", "ls & rm a", "ls&&rm a", "ls || rm a", "ls || || ls", "ls ||| ls", "ls 2>&1 | grep a", "echo $(rm a)", "echo a | sh", "ls | sh", "ls |& sh", "cat a\\\nrm b", "cat 'a\nb'", 'grep "a\nrm b" c',
    "cat $(rm a)", "cat `rm a`", 'cat "$(rm a)"', 'cat "`rm a`"', "cat <(rm a)", "(rm a)", "{ ls; }", "ls #a", "!ls", "!!", "ls !$", "^ls^rm",
  ]],
  ["written files", ["ls > a", "ls >a", "ls>>a", "ls 2>a", "ls &>a", "cat <<a", "cat < .env", "ls 2>/dev/sda", "echo a > b", "echo a >> b", "ls 2>/dev/null > b", "tree -o a", "tree -R -L 1", "git diff --output=a", "git diff --output a", "git log --output=a", "git diff --outp=a"]],
  ["programs that may write, run or read more", [
    "find . -exec rm {} +", "find . -name a -delete", "find . -fprint a", "find . -fls a", "find -L .", "find '(' -name a ')' -print", "ls | sort -o a", "ls | sort -uo a", "ls | sort -T a", "ls | uniq - a", "ls | tee a", "ls | xargs rm", "ls | sed -n 'w a'", "sed -i 1,2p a", "sed -n '1,2p;w b' a", "sed 1e a",
    "awk '{system($1)}' a", "awk '{print > $1}' a", "awk '{print | \"sh\"}' a", "awk '{while ((getline l < \"/etc/passwd\") > 0) n++}' a", "awk 'BEGIN {ARGV[1]=\"/etc/passwd\"}' a", "awk 'BEGIN {print ENVIRON[\"KEY\"]}'", "awk -f a b", "jq env a.json", "jq -n '$ENV.KEY'", "jq -f a b", "md5sum -c a", "file -f a", "awk '{print}' /etc/passwd", "cut -f1 .env", "ls |", "| ls", "ls | | ls",
  ]],
  ["what a shell fills in", [
    "cat $HOME/a", "cat ${a}", 'cat "$a"', "cat %USERPROFILE%", 'cat "%APPDATA%"', "cat !a!", "cat *", "cat .*", "cat s?c/a", "cat [.]env", "cat {a,.env}", "cat {.env,a}", "cat a^b", "cat a,.env", "cat a=b", "cat ~", "cat ~ana/a", "ls -l*", "echo *.csv", "echo '*' ~",
    "A=1 ls", "PATH=. ls", "LD_PRELOAD=./a ls", "IFS=a ls", "ls=1", "cat a'b'", "cat 'a'b", "cat 'a", 'cat "a', "l's'", 'l""s', "l\\s", "c^at a", "cat $'a'", 'cat $"a"', 'cat "a\\"', "cat a''",
  ]],
  ["other folders", [
    "cat /etc/passwd", "cat ../a", "cat src/../../a", "cat src\\..\\..\\a", "cat ..\\a", "cat ~/a", "cat C:\\a", "cat c:a", "type C:/a", "cat \\\\server\\a", "cat //server/a", "cat file:a", "cat a:stream", "dir /s", "cat '/etc/passwd'", 'cat " /etc"', "cat -- /etc/passwd", "cat -- -a",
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

it("tells names of files elsewhere, but never what they hold", () => {
  const elsewhere = ["find ~/Documents -mtime -1 -type f | head -20", "ls -la ~", "ls ..", "ls ../candles/src", "du -sh /var/log", "find / -name tea.txt 2>/dev/null"];
  expect(elsewhere.filter((command) => !isFreeCommand(command))).toEqual([]);
  const others = ["ls ~/.ssh", "ls ~ana", "ls /home/ana/.config", "ls //server/a", "ls a/../..", "cat ~/notes.txt", "grep -r a ..", "find ~ -delete", "find ~ -exec cat {} +", "find ~ | xargs cat", "ls ~/Documents > a", "ls C:/a", "head /etc/passwd", "ls ~/*"];
  expect(others.filter((command) => isFreeCommand(command))).toEqual([]);
});

it("tells what only adds something from what replaces, removes or runs something", () => {
  const adding = ["cp customers.csv customers-old.csv", "cp -r shop shop-old", "mkdir -p backup && cp a.csv backup/", "mv cup.txt tea.txt", "git mv cup.txt tea.txt", "git switch -c colours", "git checkout -b colours/mint", "touch notes.md", "git fetch -q origin && git status -sb", "git fetch -q && git diff HEAD origin/main"];
  expect(adding.filter((command) => !isAddingCommand(command) || isFreeCommand(command))).toEqual([]);
  const others = [
    "ls", "cp a ../b", "cp ~/a b", "cp a b c", "cp -f a b", "cp a .env", "cp .env a", "cp a .git/hooks/post-commit", "cp -t b a", "cp -L a b", "cp $A b", "cp a* b", "mv -f a b", "git mv -f a b", "git switch colours", "git switch -C colours",
    "git switch -c a b", "git switch -fc a", "git checkout -B a", "git checkout a", "git checkout .", "git -c core.hooksPath=a switch -c b", "git branch -D a", "cp a b; rm a", "cp a b | sh", "mkdir a && npm test", "A=1 cp a b", "cp a b > c",
    "mkdir a; grep -r KEY .", "cp a b && git switch -c c", "git fetch https://a.test", "git fetch -p", "git fetch origin main:main", "git fetch ../a", "git fetch --upload-pack=a", "git pull",
  ];
  expect(others.filter((command) => isAddingCommand(command))).toEqual([]);
});

it("knows of which files a command shows lines as they are, and of which it doesn't", () => {
  const whole = ["cat a | sort | uniq -c", "head -20 a", "head -n 5 a | tail -1", "grep -rn x src --color=never | wc -l", "sed -n 2p a", "diff -u a b", "git diff | grep x", "ls | cut -c1-5", "date +%F | tr - /", "cat a && ls | rev"];
  expect(whole.filter((command) => readsForChanges(command).length > 0)).toEqual([]);
  const changed = ["rev a", "cat a | rev", "cat a | grep x | tr a-z b-za", "cut -c2-5 a", "awk '{print $1}' a", "jq .b a", "head -c 34 a | tail -c 6", "tail -qc6 a", "grep -o . a", "grep --color=always x a", "cmp -l a b", "diff -y a b", "column -s9 -t a", "cat b; cat a | rev", "git show | cut -c2-5"];
  expect(changed.filter((command) => readsForChanges(command).length === 0)).toEqual([]);
  expect(readsForChanges("cat b; cat a | rev").flatMap(({ paths }) => paths)).toEqual(["a"]);
});

it("takes words for what the program takes them for", () => {
  expect(readTameCommand("grep -rn 'a  b' src --include='*.ts' -A 3 docs")).toEqual({
    adds: "", showsText: true, changesLines: false, looksElsewhere: false, hidesErrors: false, program: "grep", switches: ["-rn", "--include=*.ts", "-A", "3"], operands: ["a  b", "src", "docs"], paths: ["src", "docs"],
  });
  expect(readTameCommand("git diff HEAD -- a.ts --stat")).toBeNull();
});

it.each(["ls ", " ", "'", "a", "'a' ", "-", "--a=", "a.", "~", "1", "/"])("reads much of %j quickly", (piece) => {
  expect(isQuick(() => isFreeCommand(`git diff ${piece.repeat(200_000 / piece.length)}`))).toBe(true);
  expect(isQuick(() => isFreeCommand(`git diff ${piece.repeat(900 / piece.length)}$`))).toBe(true);
});
