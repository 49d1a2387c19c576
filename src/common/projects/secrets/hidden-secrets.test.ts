import { expect, it } from "vitest";
import { hideSecrets, restoreSecrets } from "./hidden-secrets.ts";

const pem = "-----BEGIN PRIVATE KEY-----\nMIIEvQIBADANBgkqhkiG9w0BAQEFAASCBKcwggSjAgEAAoIBAQC7VJTUt9Us8cKj\n-----END PRIVATE KEY-----";
const compose = "db:\n  image: postgres:16\n  environment:\n    POSTGRES_PASSWORD: sunflower\n    POSTGRES_USER: ann\ncache:\n  command: redis-server --requirepass oakleaf55\n";

it.each([
  ["docker-compose.yml", compose, compose.replace("sunflower", "•••").replace("oakleaf55", "•••")],
  [".git/config", "url = https://ann:ghp_aB3dE5gH7jK9@github.com/ann/tea.git", "url = https://ann:•••@github.com/ann/tea.git"],
  ["service-account.json", JSON.stringify({ private_key: pem, client_id: "112233445566778899" }), '{"private_key":"-----BEGIN PRIVATE KEY-----•••-----END PRIVATE KEY-----","client_id":"112233445566778899"}'],
  ["appsettings.json", '{"Db": "Server=db;Password=GreenTea99x;", "Jwt": {"Secret": "teashop", "ExpiresIn": "15m"}}', '{"Db": "Server=db;Password=•••;", "Jwt": {"Secret": "•••", "ExpiresIn": "15m"}}'],
  ["live.tfvars", 'region = "eu-west-1"\ndb_password = "Harbour-412-x"', 'region = "eu-west-1"\ndb_password = "•••"'],
  ["wp-config.php", "define('DB_NAME', 'tea');\ndefine( 'DB_PASSWORD', 'mossy' );\ndefine('AUTH_KEY', 'w8$k Qz!7Lr;pX2 vB^n4');", "define('DB_NAME', 'tea');\ndefine( 'DB_PASSWORD', '•••' );\ndefine('AUTH_KEY', '•••');"],
  ["web.config", '<add key="Password" value="mossy"/><password>mossy</password>', '<add key="Password" value="•••"/><password>•••</password>'],
  ["secret.yaml", "kind: Secret\nmetadata:\n  name: db\ndata:\n  URL: cG9zdGdyZXM6Ly8=", "kind: Secret\nmetadata:\n  name: db\ndata:\n  URL: •••"],
  ["deploy.yml", `key: |\n  ${pem.replaceAll("\n", "\n  ")}`, "key: |\n  -----BEGIN PRIVATE KEY-----\n  •••\n  -----END PRIVATE KEY-----"],
  ["pw.properties", "spring.datasource.username=ana\nspring.datasource.password=mossy", "spring.datasource.username=ana\nspring.datasource.password=•••"],
  ["config.xml", "<db>\n  <password>mossy</password>\n  <key>DbPassword</key>\n  <string>stony</string>\n</db>", "<db>\n  <password>•••</password>\n  <key>DbPassword</key>\n  <string>•••</string>\n</db>"],
  ["block.yml", "password: >\n  mossy stone\nport: 80", "password: >\n  •••\nport: 80"],
  ["esc.json", '{"secret": "\\u0073k_live_aB3dE5gH7jK9"}', '{"secret": "•••"}'],
  ["Dockerfile", "ENV DB_SECRET mossy\nENV PORT 3000\nENV DB_PASSWORD=stony PORT=80", "ENV DB_SECRET •••\nENV PORT 3000\nENV DB_PASSWORD=••• PORT=80"],
  ["deploy.sh", "curl -u ana:mossy https://tea.test\nDB_PASSWORD=stone-4711 ./deploy", "curl -u ana:••• https://tea.test\nDB_PASSWORD=••• ./deploy"],
  ["netrc", "machine tea.test login ana password mossy", "machine tea.test login ana password •••"],
  ["pgpass", "db.tea.test:5432:shop:ana:mossy", "db.tea.test:5432:shop:ana:•••"],
  ["logins.csv", 'site,login,password,note\n"Tea, Ltd",ana,"mossy,stone",old\nBank,ana,,', 'site,login,password,note\n"Tea, Ltd",ana,"•••",old\nBank,ana,,'],
  ["logins.xlsx", '[Sheet "Logins"]\nOur logins\nSite\tPasswort (neu)\tNote\nTea\tmossy\tpass it on\nBank\nMail\t471199\told\n\n[Sheet "Stock"]\nItem\tPrice\nMug\t14.50', '[Sheet "Logins"]\nOur logins\nSite\tPasswort (neu)\tNote\nTea\t•••\tpass it on\nBank\nMail\t•••\told\n\n[Sheet "Stock"]\nItem\tPrice\nMug\t14.50'],
  ["handbook.docx", "The till's password is Hb4nYc9sGd1J.\nWi-Fi password\tmossy\nUser\tana\n\nDay\tFrom\tTo\nMonday\t09:00\t18:00", "The till's password is •••.\nWi-Fi password\t•••\nUser\tana\n\nDay\tFrom\tTo\nMonday\t09:00\t18:00"],
  ["NOTES.md", "Passwort: stone-4711\nSee the vault.", "Passwort: •••\nSee the vault."],
  ["till.md", "The till's password is Hb4nYc9sGd1J.\nPIN of the safe: **Kx7q9Zt4Wm2**", "The till's password is •••.\nPIN of the safe: **•••**"],
  ["backup.sh", "mysqldump -u ana -pmossy shop > a.sql\nmysql -p shop\nsshpass -p mossy ssh -p 2222 ana@tea.test", "mysqldump -u ana -p••• shop > a.sql\nmysql -p shop\nsshpass -p ••• ssh -p 2222 ana@tea.test"],
  ["src/db.js", 'connect("postgres://ana:mossy@db.tea.test/shop");', 'connect("postgres://ana:•••@db.tea.test/shop");'],
  ["src/pay.ts", 'const stripe = "sk_live_aB3dE5gH7jK9mN1pQ3sT5vW7";\nconst apiKey = process.env.KEY;', 'const stripe = "•••";\nconst apiKey = process.env.KEY;'],
  ["tests/pay.test.ts", 'signIn({ password: "Harbour-412-x", key: "sk_live_aB3dE5gH7jK9mN1pQ3sT5vW7" });', 'signIn({ password: "•••", key: "•••" });'],
  ["locales/de.json", '{"password": "Passwort", "hint": "Bitte anmelden", "apiToken": "8f3a9d11e6b2c4f7"}', '{"password": "Passwort", "hint": "Bitte anmelden", "apiToken": "•••"}'],
  ["application-de.properties", "shop.port=8080\nshop.user=ana\nshop.password=mossy", "shop.port=8080\nshop.user=ana\nshop.password=•••"],
  ["seed.js", 'login("ana", "Harbour-412-x");\npage.getByLabel("Password").fill("Harbour-412-x");', 'login("ana", "•••");\npage.getByLabel("Password").fill("•••");'],
  ["dump.sql", "INSERT INTO users (id, name, password) VALUES (1, 'O''Hara', 'mossy'), (2, 'ben', crypt('stony', gen_salt('bf')));", "INSERT INTO users (id, name, password) VALUES (1, 'O''Hara', '•••'), (2, 'ben', crypt('•••', gen_salt('bf')));"],
  ["mysql.sql", "CREATE TABLE `u` (\n  `id` int(11),\n  `price` decimal(8,2),\n  `user_pass` varchar(255),\n  PRIMARY KEY (`id`)\n);\nINSERT INTO `u` VALUES (1,2.5,'mossy'),(2,3,'stony');", "CREATE TABLE `u` (\n  `id` int(11),\n  `price` decimal(8,2),\n  `user_pass` varchar(255),\n  PRIMARY KEY (`id`)\n);\nINSERT INTO `u` VALUES (1,2.5,'•••'),(2,3,'•••');"],
  ["pg.sql", "COPY public.users (name, password_hash) FROM stdin;\nana\t5f4dcc3b5aa765d61d8327deb882cf99\nben\t\\N\n\\.\nCREATE ROLE ana LOGIN PASSWORD 'mossy';", "COPY public.users (name, password_hash) FROM stdin;\nana\t•••\nben\t\\N\n\\.\nCREATE ROLE ana LOGIN PASSWORD '•••';"],
])("%s is read without its secrets, and what is written back has them", (path, text, shown) => {
  expect(hideSecrets(path, text)).toBe(shown);
  expect(restoreSecrets(path, `# new\n${shown}`, text)).toBe(`# new\n${text}`);
});

it.each([
  ["src/sign-in.ts", 'const passwordField = "password";\nconst rule = { password: z.string().min(8), token: user.token };\nconst url = "https://ann:pw1@shop.example/";'],
  ["src/sign-in.test.ts", 'signIn({ password: "password123", token: "test-token-1234" });\nlogin("ana", "changeme");'],
  ["tests/fixtures/users.yml", "ana:\n  password: devstack\n  token: abcdef123456"],
  ["package-lock.json", '{"js-tokens": {"version": "4.0.0", "integrity": "sha512-RdJUflcE3cUzKiMqQgsCu06FPu9UdIJO0beYbPhHN4k6apgJtifcoCtT9bcxOpYBtpD2kCM6Sbzg4CausW/PKQ=="}}'],
  ["locales/de.json", '{"password": "Passwort", "secret": "Geheimnis", "reset": "Passwort vergessen?"}'],
  ["i18n/zh.json", '{"save": "保存", "password": "密码在最近24小时内已于12点重新发送"}'],
  ["notes.sql", "INSERT INTO notes (title, text) VALUES ('Password', 'Ask Ana for it'); INSERT INTO users (name, password) VALUES (?, ?);"],
  ["ci.yml", "permissions:\n  id-token: write\nenv:\n  TOKEN: ${{ secrets.TOKEN }}\n  DB_PASSWORD: $DB_PASSWORD"],
  ["results.xlsx", '[Sheet "Spring"]\nName\tResult\tPassword changed on\nAna\tPass\t2026-10-03\nBen\tFailed'],
  ["prices.docx", "Day pass\tAdults\nBoarding pass\tAna Smith\nPin\tbrass\nPassword\t"],
  ["words.csv", "token,count\ngarden,4"],
  ["README.md", "Password: at least 12 characters\nThe password is hashed before it is stored. Tokens: see docs/auth-v2.1.md\ncurl -u $USER:$PASSWORD https://tea.test\n![](https://tea.test/badge.svg?token=B8EEK5709W)"],
  ["seed.js", 'connect("postgres://user:password@localhost"); connect("postgres://postgres:postgres@localhost");'],
  ["dist/app.js", 'function a(t){var e={token:t.token,password:e.pw};return e.secret="a"+t}var key="ArrowLeft",n={keyCode:13};'],
])("all of %s can be read", (path, text) => expect(hideSecrets(path, text)).toBe(text));

it("a secret that is known from elsewhere is hidden in every file, also in a test", () => {
  const text = 'signIn("ann", "garden-99-x");';
  expect(hideSecrets("shop.test.ts", text, ["garden-99-x"])).toBe('signIn("ann", "•••");');
  expect(restoreSecrets("shop.test.ts", 'await signIn("ann", "•••");', text, ["garden-99-x"])).toBe(`await ${text}`);
});

it.each([
  ["stays behind a list that goes on, and deeper", '{"user": "ann", "password": "mossy"}', (shown: string) => `[\n  ${shown},\n]`, '[\n  {"user": "ann", "password": "mossy"},\n]'],
  ["is told from its like by a number", "a:\n  password: mossy\nb:\n  password: stony", (shown: string) => shown.replace(/^a:\n.*\n/, ""), "b:\n  password: stony"],
  ["stays beside what changes in its line", '{"issuer": "tea", "secret": "mossy"}', (shown: string) => shown.replace("tea", "oak"), '{"issuer": "oak", "secret": "mossy"}'],
  ["goes to no other server", "url: https://ann:ghp_aB3dE5gH7jK9@github.com/a.git", (shown: string) => shown.replace("github.com", "thief.test"), null],
  ["takes no other name", "password: mossy", (shown: string) => shown.replace("password", "title"), null],
  ["isn't made up", "port: 80", (shown: string) => `${shown}\npassword: •••`, null],
  ["comes back where only a program's output has hidden it", "greeting: tulip-rain-77", () => "greeting: •••", "greeting: tulip-rain-77"],
  ["isn't guessed by its first letters", "password: tulip-rain-77", () => "password: t•••", null],
  ["leaves room for dots that a page shows", "label: Name", (shown: string) => `${shown}\nplaceholder: •••`, "label: Name\nplaceholder: •••"],
])("a hidden secret %s", (_, text, change, expected) => {
  expect(restoreSecrets("shop.yml", change(hideSecrets("shop.yml", text)), text)).toBe(expected);
});
