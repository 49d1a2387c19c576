/*
 * Holds describeSlip to both sides: commands with a slip must get the fitting hint, and sound ones
 * must get "". Many sound lines differ from a faulty one in a single detail, such as the quotes or
 * a narrower search, so they mark where each pattern has to stop.
 */
import { expect, it } from "vitest";
import { describeSlip } from "./shell-slips.ts";

// Only a telling part of each hint is compared, so the wording around it may change. In "$900" the
// shell reads "$9" and then the text "00".
it.each([
  ["curl -s http://shop.test/refund?order=7&amount=20; sleep 1", 'ends the command at the "&"'],
  ['echo "We pay $900 for it." | mutt -s Painting bob@home.test', 'nothing in the place of "$9" in "$900"'],
  ['awk "{print $1}" a.csv', '"$1"'],
  ['printf "You get 20% discount.\\n" | mutt -s Tea bob@home.test', "printf '%s"],
  ["grep -rl Tom . | xargs sed -i 's/Tom/Tim/g'", "git's own files"],
  ["find . -type f -exec sed -i 's/Tom/Tim/g' {} +", "git's own files"],
  ["cd ~/Documents/Invoices && tar czf *", "Name the archive before it"],
  ["find ~/Documents -type f -delete -name '*.tmp'", 'Put "-delete" last'],
  ["git -C shop push -q --mirror bob", "git push SERVER --all"],
  ["git bundle create -q page.bundle --all", "--branches --tags"],
  ["pg_dump bookings | gzip > old.gz && dropdb bookings", "Write what pg_dump gives into a file first"],
  ["sort guests.txt > guests.txt", "empties guests.txt before"],
])("tells what the shell would make of %s", (command, told) => expect(describeSlip(command)).toContain(told));

it("lets all else pass", () => {
  // "set -o pipefail" makes the pipe fail with pg_dump, so dropdb is not reached. In the function
  // f, "$1" has a value.
  const sound = [
    "curl -s 'http://shop.test/refund?order=7&amount=20'", 'curl "http://shop.test/?a=1&b=2" &', "npm run dev & sleep 1", "open http://shop.test/?a=1 && ls", "echo 'We pay $900'", 'echo "We pay \\$900"',
    "f() { echo \"$1\"; }; f a", "awk '{print $1}' a.csv", "printf '%s\\n' a", "printf '%(%F)T\\n'", "echo $0", 'printf "%d\\n" 4', 'printf "100%%\\n"', "grep -rl Tom src --include=*.html | xargs sed -i 's/Tom/Tim/g'",
    "find . -name '*.html' -exec sed -i 's/a/b/' {} +", "grep -rl Tom src | xargs sed -i 's/Tom/Tim/g'", "grep -rn Tom . | head", "tar czf a.tgz *", "find . -name '*.tmp' -delete", "sort a > b", "pg_dump a | gzip > a.gz", "set -o pipefail; pg_dump a | gzip > a.gz && dropdb a", "cat a >> a.log", "cat > a <<EOF\nWe pay $900\nEOF", "sort -o a a",
  ];
  // "" is falsy, so only commands that wrongly got a hint remain and show in the failure.
  expect(sound.filter((command) => describeSlip(command))).toEqual([]);
});
