/*
 * Checks which shell lines canRehearse lets run in a copy of the project, and how much of a
 * refused line rehearsable still keeps from its beginning.
 */
import { expect, it } from "vitest";
import { canRehearse, rehearsable } from "./can-rehearse.ts";

// Paths count from where "cd" has led: in "new", "../old" is "old", still inside. "${f%.png}" is
// read as "$f", a name from the loop's own list.
it.each([
  "echo 'Dan,/home/dan' >> customers.csv 2>/dev/null", "sed -i '/[Dd]an.* Fox/d; s/10/12/g' customers.csv", "awk -F, '!seen[$1]++' a.csv > b.csv && mv b.csv a.csv", "sort -t, -k1,1 -u -o a.csv a.csv",
  "sqlite3 shop.db \"replace into teas(id, name) values(1, '/oolong')\"", "grep -rl 10 --exclude-dir=.git . | head | xargs sed -i 's/10/12/g'", 'for f in tea-*.png; do mv "$f" "img/${f%.png}.jpg"; done',
  "cat <<END > a.md\n$5, see ../b\nEND", "find . -size 0 -exec rm {} +", "mkdir -p new && cd new && rm -rf ../old",
])("tries out %j in a copy, as it stays within the folder", (line) => expect(canRehearse(line)).toBe(true));

// "${f#img}" would turn "img/a.png" into "/a.png", so only cutting at the end is allowed. Likewise
// "cut" may make new paths out of names, while "head" passes them on whole.
it.each([
  "rm ../x", "rm -rf /tmp/x", "cd .. && rm x", "echo a > ~/x", "D=/etc; rm $D/x", "find / -delete", "kill 1", "npm test", "git mv a b", "eval rm x", "sh run.sh",
  // What a file or another program says may be any path.
  "cat list | xargs rm", "rm $(cat list)", "while read f; do rm $f; done < list", "for f in $(cat x); do rm $f; done", "ls img/* | cut -d/ -f2 | xargs rm", "for f in img/*; do mv $f ${f#img}; done",
  // Programs that write anywhere, or start others.
  "sed -i 's/a/b/w /etc/x' y", "sed 's/a/id/e' y", "sed -i '1e rm x' y", "sed -e p -fx a", "awk '{print > $1}' a", "awk -f x a", "sort --compress-program=sh -o a a", "sort --comp=sh a", "cp a --target-directory=/etc",
])("doesn't try out %j", (line) => expect(canRehearse(line)).toBe(false));

// The ";" within 'Out; all' is quoted and ends nothing. "rm a" behind "npm test" is lost, since
// only beginnings are tried, and a loop is never cut.
it.each([
  ["grep -v 2025 a.csv > b && mv b a.csv && git commit -qam 'Out; all'", "grep -v 2025 a.csv > b && mv b a.csv"], ["rm a; npm test", "rm a"], ["npm test; rm a", ""], ["for f in *; do rm $f; npm test; done", ""],
])("tries out of %j the beginning: %j", (line, part) => expect(rehearsable(line)).toBe(part));
