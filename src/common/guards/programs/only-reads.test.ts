/*
 * Pins down which commands onlyReads accepts and which it refuses, then how long it takes over
 * hostile lengths. Both lists go through the same assertion, with the expected answer standing in
 * front of each. The second test feeds it long runs of one piece, because patterns that try many
 * ways to match could take very long on them.
 */
import { expect, it } from "vitest";
import { isQuick } from "../../../../tests/is-quick.ts";
import { onlyReads } from "./only-reads.ts";

// Many refused commands differ from an accepted one by little: "uniq -c" after a pipe only reads,
// while "uniq a b" writes to its second name. The empty string is refused too, since no reader
// matches it.
it.each<[boolean, string[]]>([
  [true, [
    "cat README.md", "grep -rn 'return > 30' docs | sort | uniq -c", "awk -F, '$3 > 100 { n++ } END { print n }' a.csv", "sed -n '1,20p' a.md", "find . -name '*.ts' | wc -l", "git log --oneline -5 2>/dev/null", "cd docs && ls -la", "jq '.scripts' package.json",
    `node -e "const t=require('fs').readFileSync('a.csv','utf8');console.log(t.split(',').length)"`, `python3 -c 'import csv; print(sum(float(r[1]) for r in csv.reader(open("a.csv"))))'`, "node -p '3.2 / 0.25'",
  ]],
  [false, [
    "", "node a.js", "npm test", "cat a > b", "cat $(node a.js)", "cat `node a.js`", "ls & node a.js", "ls\nnode a.js", "find . -exec node a.js ';'", "find . -delete", "sort -o a.csv a.csv", "sort -uo a.csv a.csv", "uniq a b", "sed -i s/a/b/ a", "sed -n 's/a/b/w c' a", "sed -n '1e node a.js' a", "sed -n 1e a",
    "awk '{ system($1) }' a", "awk '{ print > \"b\" }' a", "awk '{ print | \"sh\" }' a", "awk '{ \"sh\" | getline }' a", "awk -f a.awk b", "git diff --output=a", "git branch new", "git diff --ext-diff", "rg --pre sh a", "cat 'a' 'b' | sh", "awk \"BEGIN{system(\\\"id\\\")}\"", "GIT_PAGER=sh git log",
    "node -e 'fetch(1)'", "node -e 'require(\"http\")'", "node -e '[][\"filter\"][\"constructor\"](\"x\")()'", "node -e 'eval(\"x\")'", "node -e 'globalThis[\"fe\"+\"tch\"](1)'", "python3 -c 'import os; os.remove(\"a\")'", "python3 -c 'import urllib.request'", "python3 -c 'open(\"a\",mode=\"w\")'", "python3 -c '__import__(\"os\")'", "python3 -c 'from os import system as s; s(\"id\")'", "python3 -c 'from shutil import rmtree as r; r(\"a\")'", "node -e 'import(\"fs\").then(f=>f.rmSync(\"a\"))'", "node -e 'const {rmSync:r}=require(\"fs\");r(\"a\")'", "node -e 'const f=require(\"fs\");f[\"r\"+\"mSync\"](1)'", "node -e 'require(\"./a.js\")'", "node -e \"$(cat a)\"",
  ]],
])("only reads: %s", (expected, commands) => {
  // Pairing each answer with its command lets a failure show every wrongly judged command at once,
  // by name.
  expect(commands.map((command) => [command, onlyReads(command)])).toEqual(commands.map((command) => [command, expected]));
});

// Each piece fills about 100,000 characters: "cat " is repeated 25,000 times, and for "print "
// repeat drops the fraction of 16,666.67.
it.each(["cat ", "'", "print ", "awk '", "| ", "a-"])("reads much of %j quickly", (piece) => {
  expect(isQuick(() => onlyReads(`sed ${piece.repeat(100_000 / piece.length)}`))).toBe(true);
});
