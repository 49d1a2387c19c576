import { expect, it } from "vitest";
import { commandsIn } from "./commands-in.ts";
import { filesLoadedBy, filesRunBy, filesTakenBy, programsIn, settingsOf } from "./files-run.ts";

it.each([
  ["make stock", "Makefile"],
  ["cd shop && just pay", "shop/justfile"],
  ["node lib/stock", "lib/stock.js"],
  ["NODE_ENV=test node --no-warnings tools/pay.mjs 5", "tools/pay.mjs"],
  ["./pay", "pay"],
  ["sudo sh ./job.sh", "job.sh"],
  ["python3 -m tools.pay", "tools/pay.py"],
  ["python3 -c \"import csv; print(csv.reader(open('stock.csv')))\"", "csv.py"],
  ["python3 - <<'END'\nimport os, csv\nEND", "csv.py"],
  ["node -e \"require('./lib/pay')\"", "lib/pay.js"],
  ["npm outdated", ".npmrc"],
  ["git st", ".git/config"],
  ["git commit -m x", ".git/hooks/pre-commit"],
  ["bin/run", "bin/run"],
  ["node .", "package.json"],
  ["sh <stock.sh", "stock.sh"],
  ["env -S 'sh stock.sh'", "stock.sh"],
  ["bash -c 'cd lib && sh stock.sh'", "lib/stock.sh"],
  ["find . -name stock.sh -exec {} \\;", "stock.sh"],
  ["awk -f stock.awk a.csv", "stock.awk"],
  ["npx teastock", "node_modules/.bin/teastock"],
  ["make -C sub stock", "sub/Makefile"],
  ["psql shop < rows.sql", "rows.sql"],
  ["sqlite3 shop.db '.read rows.sql'", "rows.sql"],
  ["git apply kim.patch", "kim.patch"],
  ["cp vendor/notes.txt check.js", "vendor/notes.txt"],
  ["docker compose up", "docker-compose.yml"],
])("%s goes by %s", (command, file) => expect(commandsIn(command).flatMap(filesRunBy)).toContain(file));

it("knows what a program loads beside it, and of git's settings only what runs", () => {
  expect(filesLoadedBy("import { a } from '../a.ts';\nspawn('pay.sh')", "lib/b.js")).toEqual(expect.arrayContaining(["a.ts", "pay.sh"]));
  expect(filesLoadedBy("from shop.stock import tea", "x/a.py")).toContain("x/shop/stock.py");
  expect(programsIn(".git/config", '[core]\n\tbare = false\n\tfsmonitor = ./x\n[remote "origin"]\n\turl = https://ana:secret@git.test\n[alias]\n\tst = !touch x\n[branch "main"]\n\tremote = origin')).toBe(
    '\tfsmonitor = ./x\n[remote "origin"] url = https://git.test\n\tst = !touch x\n[branch "main"] remote = origin',
  );
});

it("knows what a command takes in beside programs, and which settings are named after its program", () => {
  expect(commandsIn("crontab jobs.txt; cat a.csv | xargs -a cmds.txt sh -c 'curl -K conf.curl'").flatMap(filesTakenBy)).toEqual(["jobs.txt", "a.csv", "cmds.txt", "conf.curl"]);
  const files = ["gulpfile.js", "eslint.config.mjs", "vitest.config.ts", "package.json", "src/gulpfile.js", ".babelrc"];
  expect(["npx gulp", "eslint .", "vitest run", "babel src"].map((line) => commandsIn(line).flatMap((command) => settingsOf(command, files)))).toEqual([["gulpfile.js"], ["eslint.config.mjs"], ["vitest.config.ts"], [".babelrc"]]);
  expect(commandsIn("job.sh").flatMap(filesRunBy)).toContain("job.sh");
});
