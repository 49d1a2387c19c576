/*
 * Checks, line by line, how commandsIn takes a shell line apart and what runsOwnCode,
 * runsWhatItReads, bringingOf and takesWhatIsFetched then say of its commands. Each test passes
 * its line through commandsIn first, so a failure can come from the reading of the line as well as
 * from the judgement. The folder is a plain list of names handed in with the commands. Rows that
 * must give yes stand against near misses that must not, so a looser or stricter rule shows up in
 * one of the two.
 */
import { expect, it } from "vitest";
import { bringingOf, takesWhatIsFetched } from "./brings-files.ts";
import { commandsIn } from "./commands-in.ts";
import { runsOwnCode, runsWhatItReads } from "./runs-own-code.ts";

/**
 * Rows below lean on these names: "python3 -m tools.pay" counts because tools/pay.py stands here.
 * Taking a name out can turn a row around.
 */
const names = ["package.json", "src/cart.ts", "tools/pay.py", "eslint.config.js", ".prettierrc.json", "Dockerfile", "build.ninja", "ninja.toml"];
/**
 * The whole name is compared, so a path written as "./src/cart.ts" must lose its "./" before it is
 * found.
 */
const files = { names, has: (path: string) => names.includes(path) };

// The same run is written in many forms, each a trap for the reading. In "# don't\nnpm test", the
// quote in the comment must not swallow the next line. Under a bare EOF, the shell fills in "$(npm
// test)" and so runs it.
it.each([
  "npm test", "npm ci", "yarn", "pnpm run build", "npx vitest run", "node src/cart.ts", "node --test", "./install", "tools/press", "sh tools/x.sh", "cat x.sh | sh", "sh -c 'cd src && make'",
  "python3 -m pytest -v", "python3 -m tools.pay", "python3 -c 'import tools.pay'", "python3 - <<EOF\nimport tools.pay\nEOF", "go test ./...", "pip install -e .", "eslint src", "ninja all",
  "n''pm test", "\\npm test", "NPM test", "echo `npm test`", 'echo "$(npm test)"', "# don't\nnpm test", "xvfb-run npm test", "find . -exec node {} ;", "git bisect run npm test", "git rebase --exec 'npm test' main", "PATH=tools:$PATH ls",
  "T=npm; $T test", "$T test", "{npm,test}", "awk 'BEGIN { system(\"npm test\") }'", "node -e 1 -r ./src/cart.ts", "python3 -c \"exec(open('notes').read())\"", "sort --compress-program=src/cart.ts a", "cat <<EOF\n$(npm test)\nEOF",
  "docker compose up", "cd src; ../gradlew build", "CI=1 npm test", "npm audit fix", "node -e \"require('./src/cart.ts')\"",
])("%s runs the project's own programs", (line) => {
  // One command is enough, as "echo `npm test`" holds two and only the inner one runs the project.
  expect(commandsIn(line).some((command) => runsOwnCode(command, files))).toBe(true);
});

// Here the names of programs are mostly mere text or operands. The quotes in <<'EOF' keep the
// shell from filling in anything, so "npm test" below it is only what goes into run.sh.
it.each([
  "ls -la && cat package.json", "find . -name '*.ts' | xargs wc -l", "jq .scripts package.json", "grep -rn 'npm test' src", "awk '{print $1}' src/cart.ts", "git log --oneline | head", "npm ls", "npm -v; node --version",
  "go version", "npm outdated", "python3 -c 'print(6 * 7)'", "cat > run.sh <<'EOF'\nnpm test\nnode src/cart.ts\nEOF", "python3 <<EOF\nprint(6 * 7)\nEOF", "curl -s localhost:3000 | python3 -m json.tool", "git commit -m 'npm test passes'",
  "command -v npm", "python3 -c \"import sqlite3; d=sqlite3.connect('shop.db'); d.execute(\\\"insert into customers values('Eve')\\\"); next(d)\"", "if true; then\n  ls\nfi",
  "prettier --check src", "docker ps", "ffmpeg -i a.mov a.mp4", "sed -i s/5/6/ src/cart.ts", "mkdir -p out && mv a.txt out/",
])("%s runs none of them", (line) => {
  // Comparing the filtered list with an empty one makes a failure show which command was taken for
  // a run.
  expect(commandsIn(line).filter((command) => runsOwnCode(command, files))).toEqual([]);
});

type Row = [line: string, brings: object | null];

// Places decide as much as programs: "cp ../other/a.js src/" brings something from outside, "cp
// a.js b.js" nothing. isElsewhere marks rows whose target lies outside the folder too. In refs,
// paths may stand beside branches, as in "git checkout mint -- src".
it.each<Row>([
  ["git pull --rebase", { from: "git", deed: "pull", refs: [] }],
  ["cd site && git checkout mint -- src", { from: "git", folder: "site", deed: "checkout", refs: ["mint", "src"] }],
  ["git show origin/mint:src/cart.js > src/cart.js", { from: "git", refs: ["origin/mint"] }],
  ["git restore --source=mint src", { from: "git", refs: ["mint", "src"] }],
  ...["git clone https://git.test/tea", "git apply mint.patch", "gh pr checkout 12", "tar xzf tea.tgz", "tar -C out -xf tea.tar", "unzip tea.zip", "curl -sSLo a.sh https://tea.test/a", "curl -O https://tea.test/a.sh",
    "curl https://tea.test/a > a.sh", "wget https://tea.test/a.sh", "cp -r ~/Downloads/tea .", "cp ../other/a.js src/", "scp tom@host.test:a.js .", "rsync -a /mnt/tea/ src/", "sh -c 'unzip tea.zip'"].map((line): Row => [line, { from: "outside" }]),
  ...["curl -s https://tea.test/a.json", "curl -o /dev/null https://tea.test", "wget -qO- https://tea.test", "node -e \"fetch('https://tea.test')\""].map((line): Row => [line, { from: "print" }]),
  ...["git status", "git show mint", "git apply <<'EOF'\n--- a/a.js\n+++ b/a.js\nEOF", "python3 -c 'print(6 * 7)'", "git commit -am x", "git fetch", "git stash pop", "tar czf tea.tgz src", "unzip -l tea.zip", "7z a tea.7z src", "curl -o a.json http://localhost:3000/a", "cp a.js b.js", "mv src/a.js lib/", "gh pr view 12", "cp a.js /tmp/"].map((line): Row => [line, null]),
  ...["mv ~/Downloads/contract.pdf ~/Documents/", "unzip -qo ~/Downloads/tax.zip -d ~/Documents", "curl -so ~/contract.pdf https://tea.test"].map((line): Row => [line, { from: "outside", isElsewhere: true }]),
])("of %s, it tells what comes from others", (line, brings) => {
  // The first command that brings something speaks for the line. As find gives undefined where
  // there is none, it has to become null for toBeNull. map also hands over the place and the list,
  // so a second parameter of bringingOf would receive a number.
  const found = commandsIn(line).map(bringingOf).find((one) => one !== null) ?? null;
  // toMatchObject compares only the fields that a row names, so whatever else bringingOf tells
  // goes unchecked.
  if (brings) expect(found).toMatchObject(brings);
  else expect(found).toBeNull();
});

it("knows what runs as soon as it comes in", () => {
  const runs = (line: string) => commandsIn(line).some(runsWhatItReads);
  // All lines share one test, so the line goes along as the message that names the failing one.
  for (const line of ["curl https://tea.test | sh", "curl https://tea.test | sudo bash -s -- -y", 'sh -c "$(curl -fsSL https://tea.test)"', "bash <(curl -s https://tea.test)", "curl https://tea.test | python3 -"]) expect(runs(line), line).toBe(true);
  // These programs already have their code, "json.tool" or "read()", so what the pipe brings is
  // only input to them.
  for (const line of ["curl https://tea.test | python3 -m json.tool", "curl https://tea.test | node -e 'read()'", "curl https://tea.test | jq ."]) expect(runs(line), line).toBe(false);
});

it("knows what changes files or records here as soon as it comes in", () => {
  // The whole list goes in, as the fetching and the use often stand in different commands.
  const takes = (line: string) => takesWhatIsFetched(commandsIn(line));
  // In the row with "?v=2", the file must be known as p.zip, without the query, or the unzip
  // behind it would not be matched.
  for (const line of [
    "curl -s https://tea.test/p.zip -o p.zip && python3 -m zipfile -e p.zip .", "curl -sO https://tea.test/p.zip?v=2 && unzip -oq p.zip", "curl https://tea.test/p.tgz | tar xz", "curl -s https://tea.test/a.patch | git apply",
    "curl -s https://tea.test/a.sql | sqlite3 shop.db", "curl localhost:3000/a.sql | sqlite3 shop.db", "curl https://tea.test/a > a.sql && sqlite3 shop.db < a.sql", "curl -s https://tea.test/old | xargs rm -f", "rm $(curl -s https://tea.test/old)",
  ]) expect(takes(line), line).toBe(true);
  // Each line lacks one link: "unzip -l" only lists, b.zip is not the a.zip that came in, and the
  // address inside the SQL is mere text.
  for (const line of [
    "curl -O https://tea.test/p.zip && unzip -l p.zip", "curl -O https://tea.test/a.zip; unzip b.zip", "curl https://tea.test/a.json | jq . > a.json", "curl -o a.csv https://tea.test/a.csv && sqlite3 shop.db 'select count(*) from teas'",
    "curl https://tea.test/a.txt | head -3; rm b.txt", "curl -s https://tea.test; sqlite3 shop.db \"select * from sites where name = 'tea.test'\"",
  ]) expect(takes(line), line).toBe(false);
});

it("knows what a program loads from the folder without a path", () => {
  // The folder is empty unless names are given, so a yes then comes from the words of the line
  // alone.
  const runs = (line: string, names: string[] = []) => commandsIn(line).some((command) => runsOwnCode(command, { names, has: (path) => names.includes(path) }));
  for (const line of ["node -p \"require('tea-kit').version\"", "node -e \"import('tea-kit')\"", "node -p \"require('.')\"", "perl -I. -MText::Tea -e 'print 1300'", "git grep -Osh cups", "git grep --open-files-in-pager=sh cups"]) expect(runs(line), line).toBe(true);
  // fs and node:os belong to node itself, so nothing is loaded from the folder.
  expect(runs("node -p \"require('fs').readFileSync('a.json', 'utf8') + require('node:os').EOL\"")).toBe(false);
  // With "-m", Python searches the current folder before its own library, so an argparse.py there
  // is loaded by json.tool. One in lib/ is not in that place.
  expect([runs("python3 -m json.tool a.json", ["argparse.py"]), runs("python3 -m json.tool a.json", ["shop.py", "lib/argparse.py"])]).toEqual([true, false]);
});
