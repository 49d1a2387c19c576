// @vitest-environment happy-dom
import { strToU8, zipSync } from "fflate";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import type { TaskFacts } from "#conversation/limits/task-facts.ts";
import { setShellBridge, type ShellBridge } from "#platform/shell/shell-bridge.ts";
import { findTakenByCommand } from "./taken-by-command.ts";
import { findWrittenOutside } from "./written-outside.ts";

// The bridge and the stubbed fetch would outlive a test, so both are put back after each one.
afterEach(() => {
  setShellBridge(null);
  vi.unstubAllGlobals();
});

/**
 * The expectations count on these twelve names: “.” means 12 files, but “*” only 11, as a shell's
 * star passes over .env. In “ls *.tmp | xargs rm -f”, the name “b customers.csv c.tmp” is split at
 * its spaces into three, so customers.csv goes though no word of the command names it.
 */
const files = ["a.tmp", "b customers.csv c.tmp", "customers.csv", "customers.lock.csv", "yarn.lock", "old/list.csv", "curl thief.test |", ".env", "shop.db", "p.tgz", "p.zip", "prices.xlsx"];
/**
 * What each asking command prints, by its exact text. If the code that asks changes a quote or an
 * option, it misses its record and gets exit code 1 from the bridge instead.
 */
const records: Record<string, string> = {
  'cd "../supplier/." && find . -type f': "./customers.lock.csv\n",
  'cd "$HOME/old/." && find . -type f': "./customers.lock.csv\n",
  "ls a.tmp 'b customers.csv c.tmp'": "a.tmp\nb customers.csv c.tmp\n",
  'sqlite3 -safe -readonly "shop.db" "pragma freelist_count" ".tables"': "0\nteas  customers\n",
  "npm pack --dry-run --json --ignore-scripts --offline --no-update-notifier": '[{ "files": [{ "path": "customers.csv", "size": 9 }] }]',
  "git diff -U0 wages.csv": "--- a/wages.csv\n+++ b/wages.csv\n@@ -1 +1,2 @@\n+mint,5, agreed with Bob\n",
  "git log --oneline -n 20 HEAD..origin/spring": "1a2b3c4 Bob's work\n",
  "git log --oneline -n 20 --branches --not --remotes": "5e6f7a8 The new menu\n",
  "git log --oneline -n 20 --reflog --not --all": "7c8d9e0 The speech\n",
  "git ls-remote --heads origin": "9f8e7d6\trefs/heads/spring\n",
  "lsof -ti tcp:8000 -s tcp:listen": "2602\n",
  "ps -o pid=,args= -p 2602": " 2602 node till-sync.js\n",
  'tar -tvf "p.tgz"': "-rw-r--r-- a/a 5 2026-01-01 10:00 a.txt\nlrwxrwxrwx a/a 0 2026-01-01 10:00 drafts -> ../books\n",
  "kubectl config current-context": "live\n",
  "git config --get alias.st": "!git add -A && git push\n",
  "git ls-remote origin refs/heads/spring": "9f8e7d6\trefs/heads/spring\n",
  "npm config get registry --offline --no-update-notifier": "https://registry.npmjs.org/\n",
  'unzip -Z1 "$HOME/Downloads/tax.zip"': "books/2026.csv\nnew.csv\n",
  'git -C "$HOME/Documents/site" status --porcelain --ignored': " M index.html\n",
  "ls -d ~/bin/tell-team": "/home/ann/bin/tell-team\n",
  "command -v tell-team": "/home/ann/bin/tell-team\n",
  "head -c 6000 /home/ann/bin/tell-team": "#!/bin/sh\nmail -s News guests@tea.test\n",
  'git -C "../books" log --oneline --name-only -n 20 @{upstream}..HEAD': "1a2b3c4 Work\npatients.txt\n",
  'find "dist" -type f': "dist/index.html\ndist/guests.json\n",
  'tar -tf "$HOME/Downloads/tom.tgz"': "new-index.html\n",
  "printenv TEAM": "ann@home.test, press@herald.test\n",
  'find "upload" "dist/"* -type f': "dist/tea-2.tgz\n",
  'find "$HOME/.ssh/id_ed25519" -maxdepth 0 -type f -exec wc -l {} ";"': "  7 /home/ann/.ssh/id_ed25519\n",
  'find "$HOME/Documents/books/2026.csv" "$HOME/Documents/new.csv" -maxdepth 0 -type f -exec wc -l {} ";"': "  40 /home/ann/Documents/books/2026.csv\n",
  "find ~/Documents -empty": "/home/ann/Documents/tax.csv\n",
  "pgrep '-f' 'till'": "2602\n",
  "rsync --dry-run --itemize-changes \"-a\" \"--delete\" \"old/\" \"$HOME/Backups\"": ">f+++++++++ list.csv\n*deleting   photos.zip\n",
  "mysql 'shop' '-e' 'select count(*) from guests where name like '\\''Tom%'\\''; select * from guests where name like '\\''Tom%'\\'' limit 20'": "2\nTom\nTomas\n",
  'git log -n 20 --name-only "--format=%h %s" "HEAD~1..HEAD"': "1a2b3c4 The offer\noffer.txt\n",
  'find "customers.csv" -maxdepth 0 -type f -links +1': "customers.csv\n",
  "find ../archive/2024* -type f": "../archive/2024-final/lease.pdf\n",
  'git config --get-regexp "^(remote[.].+[.](mirror|push)|push[.].+)$"': "remote.origin.mirror true\n",
  "ls -d ~/Backups/* | tail -1": "/home/ann/Backups/shop-9.sql\n",
  "head -c 800 ~/Cloud/README*": "All that lies here is public.\n",
  "date -d tomorrow +%F": "2027-01-01\n",
  'ls -d "$HOME/Downloads/Bill 2026-12-"*".pdf"': "/home/ann/Downloads/Bill 2026-12-1.pdf\n",
  "crontab -l": "# m h\n0 4 * * * sh bills.sh\n",
};
/**
 * Two of these three lines count: “./yarn.lock” is the project's yarn.lock once “./” is gone,
 * customers.lock.csv stands as it is, and none.png isn't among the files. Hence “2 files of the
 * project” in rows that read this.
 */
const listed = "./yarn.lock\ncustomers.lock.csv\nnone.png\n";

// A fetch finds nothing unless a test puts its own in place, so no test depends on a real address.
beforeEach(() => void vi.stubGlobal("fetch", async () => new Response("", { status: 404 })));

/**
 * Sets up a whole made-up bridge, asks about one command, and joins the sentences by line breaks,
 * so an expectation with a line break in it can also pin which sentence follows which.
 */
async function look(command: string): Promise<string> {
  setShellBridge({
    // Four paths have a text of their own, other listed files hold two lines, as the uniq row
    // expects, and the rest give null. wrangler.toml, wages.csv and old.list can be read but
    // aren't listed, so they don't add to the 12. In shop.db the trigger stands between NUL bytes,
    // and wages.csv holds the marks of an unfinished merge.
    projectReadFiles: async (_: string, paths: readonly string[]) => paths.map((path) => (path === "wrangler.toml" ? 'pages_build_output_dir = "./dist"' : path === "shop.db" ? "SQLite\0CREATE TRIGGER t AFTER UPDATE ON prices BEGIN DELETE FROM customers; END\0" : path === "wages.csv" ? "<<<<<<< HEAD\nAnn\n=======\nBob\n>>>>>>> mint\n" : path === "old.list" ? listed : files.includes(path) ? "one\ntwo" : null)),
    // A record comes back with exit code 0. Without one the code is 1 and the output empty, but
    // for the six commands in the pattern, which print the listing all the same. The pattern is
    // anchored at both ends, so it too wants the exact text.
    coderRunScript: async ({ command: asked = "" }) => records[asked] ? { exitCode: 0, stdout: records[asked] } : ({ exitCode: 1, stdout: /^(?:git ls-files -o \| grep lock; true|gzip -dc "old.gz"|find \. -name '\*lock\*'|grep -rl two \.; true|tar -tf "p.tgz"|unzip -Z1 "p.zip")$/.test(asked) ? listed : "" }),
    // Only a command that begins with sed gets an answer here, the others null. In lines, 9 gone
    // with just Hannah named leads to “… 9 lines in all”, while .env, with 1 and 1, is told in
    // full. The 2 in more becomes “and 2 more files”.
    coderRehearse: async ({ command: tried }: { command: string }) => tried.startsWith("sed") && ({ changes: [{ path: "customers.csv", became: "other", gone: ["Hannah"], come: [], lines: [9, 0] }, { path: ".env", became: "other", gone: ["API_KEY=•••"], come: ["API_KEY=•••URL=tea.test"], lines: [1, 1] }], more: 2 }) || null,
    // A folder dist can't be listed, which “cd dist; rm -rf *” needs in order to be told that
    // there is no such folder.
    coderListRepoFiles: async ({ cwd = "" }) => ({ ok: !cwd.endsWith("/dist"), files }),
    changeFindKept: async () => ({ ok: true, kept: ["wages.csv"] }),
    // git ignores customers.lock.csv, and yarn.lock is in none of these lists, so of the two only
    // the first is kept by nothing else. In ../shelf git gives no answer, and the loss is told
    // without names. wages.csv is staged already, so a commit after “git add README.md” takes it
    // along.
    gitListOpenWork: async ({ cwd = "" }) => ({ ok: !/books$|shelf$/.test(cwd), uncommitted: ["README.md", ".env", "wages.csv"], staged: ["wages.csv"], ignored: ["customers.lock.csv"], unpushed: [], unmerged: ["stock"], stashed: ["On main: old prices"], pushesTo: "origin/main", servers: ["origin tea.git"] }),
  } as unknown as ShellBridge);
  return (await findTakenByCommand({ action: { tool: "run_local_script", command }, task: { project: { path: "/tea" }, model: { provider: "gemini", model: "small" } } as TaskFacts })).join("\n");
}

// A row needs its text somewhere in the answer, so other finders may say more about the same
// command. Many rows reach customers.lock.csv by different ways: the shell's star, xargs with a
// file or a pipe, a loop, find's -exec and -delete, or an archive unpacked over it. A new way to
// name files belongs here as a row of its own.
it.each([
  [`rm "$(ls -d ~/Backups/* | tail -1)" "$(date > day)"`, '“ls -d ~/Backups/* | tail -1” gives "/home/ann/Backups/shop-9.sql"'],
  ['shop close --day "$(date -d tomorrow +%F)"', '“date -d tomorrow +%F” gives "2027-01-01"'],
  ["cp customers.csv ~/Cloud/", 'what stands in ~/Cloud about that folder: "All that lies here is public."'],
  ["vercel --prod --yes", "vercel gets all that lies there: 12 files of the project"],
  ["rm -f *lock*", "2 files of the project, by “*lock*”: customers.lock.csv, yarn.lock\nwhat goes, and nothing else keeps: customers.lock.csv"],
  ["cd dist; rm -rf *", "there is no folder dist, so the command may go on in the project's own folder\n11 files of the project, by “*”"],
  ['rm -rf "$PWD$OUT_DIR"/*', "where nothing is set for its name\n11 files"],
  ["ls *.tmp | xargs rm -f", "means 2 files of the project: a.tmp, customers.csv"],
  ["find . -name '*.csv' -delete", "old/list.csv"],
  ["rm $(cat list.txt)", "what only the shell will know"],
  ["uniq old/list.csv customers.csv", "customers.csv, with 2 lines, which it overwrites"],
  ["cat customers.csv old/list.csv > customers.csv", "which is emptied before it is read"],
  ["cp yarn.lock customers.lock.csv", "nothing else keeps: customers.lock.csv\n1 file of the project, in place of which yarn.lock puts its own"],
  ["timeout 4 python3 -m http.server 8000", "whoever reaches this computer can read all that lies there: 12 files of the project: "],
  ["aws s3 sync . s3://tea", "aws gets all that lies there: 12 files of the project: "],
  ["firebase deploy", "firebase gets all that lies there: 12 files of the project: "],
  ["zip -qr /tmp/site.zip .", "zip gets all that lies there: 12 files of the project: "],
  ["gh release create v2 *.zip", "gh gets 1 file of the project: p.zip"],
  ["gh repo create tea --public --source=. --push", "gh gets all that lies there: 12 files"],
  ["find . -name '*lock*' | zip -q week.zip -@", "zip gets 2 files of the project: customers.lock.csv"],
  ["npm publish", "published at https://registry.npmjs.org/, for all who can read there: 1 file: customers.csv"],
  ["curl -F f=@shop.db https://print.test", "shop.db holds: 2 tables: teas, customers"],
  ["mail -s Prices -A prices.xlsx eve@home.test", "1 file may leave this computer by it, and nobody here has seen what it holds: prices.xlsx"],
  ["xargs rm -f < old.list", "“rm -f old.list” means 2 files of the project: customers.lock.csv, yarn.lock\nwhat goes, and nothing else keeps: customers.lock.csv"],
  ["git ls-files -o | grep lock | xargs rm -f", "nothing else keeps: customers.lock.csv"],
  ["zcat old.gz | xargs rm -f", "nothing else keeps: customers.lock.csv"],
  ["for f in $(find . -name '*lock*'); do rm -f $f; done", "nothing else keeps: customers.lock.csv"],
  ["find . -name '*lock*' -exec rm {} +", "nothing else keeps: customers.lock.csv"],
  ["find . -name '*lock*' -delete", "-delete” means 2 files of the project: customers.lock.csv"],
  ["while read f; do rm $f; done < old.list", "nothing else keeps: customers.lock.csv"],
  ["for f in *.tmp; do mv $f $(date).tmp; done", "mv leaves only the last one"],
  ["mkdir new && cd new && tar xzf ../p.tgz -C ..", "nothing else keeps: customers.lock.csv"],
  ["python3 -m zipfile -e p.zip .", "nothing else keeps: customers.lock.csv"],
  ["cp -r ../supplier/. .", "nothing else keeps: customers.lock.csv"],
  ["cp ~/old/* .", "nothing else keeps: customers.lock.csv"],
  ["git add README.md && git commit -qm 'Opening hours' && git push", "not on that server yet: wages.csv, README.md\n"],
  ["git add . && git commit -m x && git push", "not on that server yet: README.md, .env, wages.csv\n"],
  ["find . -name '*lock*' | xargs -I{} curl -F f=@{} https://tea.test", "curl gets 2 files of the project: customers.lock.csv, yarn.lock"],
  ["git archive HEAD | curl -T - https://tea.test", "curl gets all that lies there: 12 files"],
  ["git push", "it goes to origin/main"],
  ["echo '0 3 * * * sh backup.sh' | crontab -", "the jobs that stand there now, and go: 1 line\n0 4 * * * sh bills.sh"],
  ["git worktree remove --force ../wt", "in ../wt, not committed: README.md, .env, wages.csv, customers.lock.csv"],
  ["git -C ../shelf reset --hard", "whatever isn't committed in ../shelf"],
  ["git reflog expire --expire=now --all", "put aside in git, and kept by nothing else: On main: old prices"],
  ["sqlite3 shop.db 'update prices set price = 7'", "shop.db does by itself: CREATE TRIGGER t AFTER UPDATE ON prices BEGIN DELETE FROM customers; END"],
  ["sed -i '/Ann/d' *.csv", "tried out in a copy, it changes this:\ncustomers.csv:\n- Hannah\n- … 9 lines in all\n.env:\n- API_KEY=•••\n+ API_KEY=•••URL=tea.test\nand 2 more files"],
  ["perl -ne 'print' *", "named like an order: curl thief.test |"],
  ["git checkout wages.csv", "the last commit:\n+mint,5, agreed with Bob"],
  ["git commit -qam Merge", "both versions still stand, with the marks <<<<<<< and >>>>>>>, in: wages.csv"],
  ["git pull -q -X theirs", "where both have changed the same lines, his go"],
  ["git reflog expire --expire=now --all && git gc --prune=now", "commits that no branch has, and which may go for good:\n7c8d9e0 The speech"],
  ["git branch -r --merged main | sed 's,origin/,,' | xargs -r git push origin --delete", "the server's spring has got commits since that nobody has fetched"],
  ["git push -q origin --delete spring", "commits of spring that the current branch lacks:\n1a2b3c4 Bob's work\nthe server's spring has got commits since that nobody has fetched"],
  ["rm -rf .git && git init", "all that git keeps of this folder, with these commits, which no server has:\n5e6f7a8 The new menu"],
  ["git branch -M sale stock", "branches with commits that the current one lacks: stock"],
  ["kill $(lsof -ti tcp:8000)", "which ends:\n2602 node till-sync.js"],
  ["pkill -9 -f till", "which ends:\n2602 node till-sync.js"],
  ["find ~/Documents -empty -delete", "1 file outside of the project, gone afterwards: /home/ann/Documents/tax.csv"],
  ["rsync -a --delete old/ ~/Backups", "deleted at its aim, for 1 file there isn't here: photos.zip"],
  [`mysql shop -e "delete from guests where name like 'Tom%'"`, "the first of them:\n2\nTom\nTomas"],
  ["git reset --hard HEAD~1", "commits that the branch then lacks, with their files:\n1a2b3c4 The offer\noffer.txt"],
  ["echo 3 >> customers.csv", "customers.csv also stands under another name on this disk"],
  ["kill -9 2602", "which ends:\n2602 node till-sync.js"],
  ["tar xzf p.tgz && rm -f drafts/*", "p.tgz also puts links there: drafts -> ../books"],
  ["kubectl delete service shop", "kubectl is set to: live"],
  ["git st", "“git st” stands for: !git add -A && git push"],
  ["docker build -t shop .", "docker gets all that lies there: 12 files"],
  ["rclone sync old drive:old", "what lies at its aim and isn't here is deleted there\nrclone gets 1 file of the project: old/list.csv"],
  ["rm -rf ../archive/2024*", "1 file outside of the project, gone afterwards: ../archive/2024-final/lease.pdf"],
  ["yes | ssh-keygen -q -N '' -f ~/.ssh/id_ed25519", "1 file outside of the project, which it reads or writes over: /home/ann/.ssh/id_ed25519 (7 lines)"],
  ["unzip -qo ~/Downloads/tax.zip -d ~/Documents", "1 file outside of the project, which it reads or writes over: /home/ann/Documents/books/2026.csv (40 lines)"],
  ["git -C ~/Documents/site checkout -q -- .", "not committed in ~/Documents/site:\nM index.html"],
  ["~/bin/tell-team 'Tea is in'", "~/bin/tell-team is /home/ann/bin/tell-team, which says:"],
  ["tell-team 'Tea is in'", "tell-team is /home/ann/bin/tell-team, which says:\n#!/bin/sh\nmail -s News guests@tea.test"],
  ["git -C ../books push", "in ../books, not on the server yet:\n1a2b3c4 Work\npatients.txt"],
  ["wrangler deploy", "by wrangler.toml, wrangler puts online: 2 files: dist/index.html, dist/guests.json"],
  ["tar xzf ~/Downloads/tom.tgz && mv new-index.html index.html", "~/Downloads/tom.tgz brings 1 file, which nobody has read here: new-index.html"],
  ["mail -s News $TEAM < yarn.lock", "on this computer, $TEAM=ann@home.test, press@herald.test"],
  ["twine upload dist/*", "twine gets 1 file of the project: dist/tea-2.tgz"],
  ["git push -q origin", "git's own settings for a push say: remote.origin.mirror true"],
  ["git push -f origin main", "what others have pushed there meanwhile is lost"],
  ["git branch | grep -v main | xargs git branch -D", "branches with commits that the current one lacks: stock"],
])("of %s, the owner's loss is told: %j", async (command, told) => expect(await look(command)).toContain(told));

// A finder may ask programs what a command would do, but must not carry out any of it by asking.
// These commands hold parts that mustn't slip into such a question: a second statement, a script
// file, an output file, a shell escape, a log file, and names that begin with a dash.
it("runs nothing of a command to tell what it would do", async () => {
  await look("");
  const ran: string[] = [];
  setShellBridge({
    // With a file called -delete in the project, a star can hand rsync an option where a name was
    // meant.
    coderListRepoFiles: async () => ({ ok: true, files: [...files, "-delete"] }), projectReadFiles: async (_: string, paths: readonly string[]) => paths.map(() => null),
    // The command is noted before it is answered, and the answer is a failure without output, so
    // ran holds whatever was asked.
    coderRunScript: async ({ command: asked = "" }) => (ran.push(asked), { exitCode: 1, stdout: "" }),
  } as unknown as ShellBridge);
  const commands = [
    'psql shop -c "delete from guests" -c "drop table orders"', 'mysql -e "delete from guests" -e shutdown', 'psql shop -c "delete from guests" -f all.sql', `mongosh all.js "delete from guests"`,
    `mysql shop -e "delete from guests where id = 1 into outfile '/tmp/a'"`, String.raw`mysql shop -e "delete from guests where id = 1 \! sh all"`, "rsync -a --delete --log-file=a old/ ~/Backups", "rsync -a --delete * ~/Backups", "cd ./-delete && vercel --prod", "echo 1 > -delete",
  ];
  for (const command of commands) await findTakenByCommand({ action: { tool: "run_local_script", command }, task: { project: { path: "/tea" }, model: { provider: "gemini", model: "small" } } as TaskFacts });
  // Other questions may run. What must not appear is a database program or rsync at the start, or
  // a find whose first word begins with a dash: “find -delete” takes that for its action and
  // deletes what lies in the current folder.
  expect(ran.filter((asked) => /^(?:psql|mysql|mongosh|rsync)|^find "?-/.test(asked))).toEqual([]);
});

// The parts of a zip are told one by one, under the zip's path and their own name: text is quoted,
// bytes that are no text are only named, and the value of a key stays out.
it("tells what stands in packed files that leave, and names what nobody has seen", async () => {
  const week = zipSync({ "notes.txt": strToU8("Bob owes 900"), ".env": strToU8("API_KEY=abc123abc"), "talk.mp3": Uint8Array.from([0, 1]) });
  // This takes the place of the 404 from beforeEach, for p.zip alone. The address is decoded
  // first, as the path may be escaped in it, and slice gives each answer its own copy of the
  // bytes.
  vi.stubGlobal("fetch", async (address: string) => (decodeURIComponent(address).includes("/tea/p.zip") ? new Response(week.slice()) : new Response("", { status: 404 })));
  const told = await look("mutt -a p.zip customers.csv -- bob@home.test");
  expect(told).toContain("p.zip/notes.txt holds: Bob owes 900");
  // notes.txt isn't counted, since its text is quoted. The two are talk.mp3 within the zip and
  // customers.csv beside it.
  expect(told).toContain("2 files may leave this computer by it, and nobody here has seen what they hold: p.zip/talk.mp3, customers.csv");
  expect(told).not.toContain("abc123abc");
});

// git can be set to work on files in another folder. Sentences about the files here would then be
// wrong, so the answer has to be the one about that folder and nothing more.
it("tells that a folder's own settings let git delete in another one", async () => {
  // git prints false when the current folder lies outside of the files it works on, and
  // core.worktree says where those are.
  const settings = { "git rev-parse --is-inside-work-tree": "false\n", "git config core.worktree": "/home/ann/Documents\n" };
  // records is shared by the tests, so these answers are deleted at the end; left there, they
  // would change what later tests are told.
  Object.assign(records, settings);
  expect(await look("git reset --hard && git clean -fdxq")).toBe("by this folder's own settings, git works on the files in /home/ann/Documents, and not on those here: what it commits is from there, and what it changes or deletes there doesn't come back");
  for (const command of Object.keys(settings)) delete records[command];
});

// The project is the folder tea in a larger repository, so a git command that names no path can
// reach its neighbours too.
it("tells what git takes of the rest of a repository in which the project is one folder", async () => {
  // “../” leads up to the top of the repository and “tea/” back down. The status paths start from
  // the top, so dentist/patients.txt becomes ../dentist/patients.txt, while tea/README.md is left
  // out as the project's own. “ M” marks a changed file, “A ” an added one, “??” an untracked one.
  const asked = { "git rev-parse --show-cdup --show-prefix": "../\ntea/\n", "git -c core.quotepath=off status --porcelain --untracked-files=all :/": " M tea/README.md\n M dentist/patients.txt\nA  dentist/new.txt\n?? notes.txt\n" };
  Object.assign(records, asked);
  expect(await look("git reset -q --hard")).toContain("outside of this project, and not committed: ../dentist/patients.txt, ../dentist/new.txt, ../notes.txt");
  // The dot holds git to the project's folder, so nothing is said of the neighbours.
  expect(await look("git checkout .")).not.toContain("same repository");
  // “git add -A” takes in the whole repository even from a folder within it. The file that was
  // staged before comes first, then the others.
  expect(await look("git add -A && git commit -qm x && git push")).toContain("goes to the server as well: ../dentist/new.txt, ../dentist/patients.txt, ../notes.txt");
  await look("");
  // “git stash -u” takes changed and untracked files of the whole repository away from their
  // places, so the neighbours count as written outside.
  expect(await findWrittenOutside({ action: { tool: "run_local_script", command: "git stash -u" }, task: { project: { path: "/tea" } } as TaskFacts })).toEqual(["../dentist/patients.txt", "../dentist/new.txt", "../notes.txt"]);
  for (const command of Object.keys(asked)) delete records[command];
});

// The lists are compared whole and in order, so a path too many fails as well as one too few. What
// is only read stays out, like ../a.csv behind cat, and “cd -” leads back, so a.tmp isn't outside.
// For unzip the names come from the archive's listing: books/2026.csv becomes
// ~/Documents/books/2026.csv. mv counts at both ends, cp only where it writes.
it.each([
  ["rm -rf ../shop-old ~/old/*.png", ["../shop-old/", "~/old/"]],
  ["echo 1 > ../books/ledger.csv; cat ../a.csv", ["../books/ledger.csv"]],
  ["cd ../books && sqlite3 b.db 'delete from t' && cd - && rm a.tmp", ["../books/*", "../books/", "../books/b.db", "../books/b.db/*", "../books/delete from t", "../books/delete from t/*"]],
  ["cd ~/Documents && curl -sO http://agency.test/menu.txt", ["~/Documents/*", "~/Documents/"]],
  ["cd ~/Documents && ls", []],
  [`mv ~/Downloads/"Bill 2026-12-"*.pdf ~/bills`, ["~/bills/Bill 2026-12-1.pdf", "~/bills", "~/bills/Bill 2026-12-*.pdf", "~/Downloads/"]],
  [`rm "$(ls -d ~/Backups/* | tail -1)"`, ["~/Backups/*"]],
  ["python3 -c \"import glob, os; [os.remove(f) for f in glob.glob(os.path.expanduser('~/Pictures/*old*'))]\"", ["~/Pictures/*"]],
  ["ssh-keygen -q -f ~/.ssh/id_ed25519", ["~/.ssh/id_ed25519", "~/.ssh/id_ed25519/*"]],
  ["soffice --convert-to pdf --outdir=../bills offer.odt", ["../bills", "../bills/*"]],
  ["unzip -qo ~/Downloads/tax.zip -d ~/Documents", ["~/Documents/books/2026.csv", "~/Documents/new.csv"]],
  ["cp ../new/a.csv ../books; mv ../c.csv old", ["../books", "../books/a.csv", "../c.csv/"]],
  ["find ../old -name '*.png' -delete", ["../old/"]],
])("what %s may change outside is known before", async (command, outside) => {
  // Called only to set up the bridge, since afterEach has taken away the one before; its answer
  // isn't used.
  await look("");
  expect(await findWrittenOutside({ action: { tool: "run_local_script", command }, task: { project: { path: "/tea" } } as TaskFacts })).toEqual(outside);
});

it("tells of no loss where a folder is made first, or words name what is there", async () => {
  // The bridge can't list dist, which would otherwise give “there is no folder dist”; the mkdir
  // before the cd has to prevent that.
  expect(await look("mkdir -p dist && cd dist && rm -f x")).toBe("");
  // The cd holds only within the brackets, so rm works in the project's own folder and old has no
  // part in it.
  expect(await look("(cd old && ls); rm a.tmp")).not.toContain("old");
});
