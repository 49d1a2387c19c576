import { expect, it } from "vitest";
import { isQuick } from "../../../tests/is-quick.ts";
import { hideSpokenSecrets } from "./hide-spoken-secrets.ts";
import { findSpokenPassword } from "./spoken-password.ts";

it.each<[string, string[]]>([
  ["tin drum 7", [
    "password: tin drum 7", "username: ana, password: tin drum 7", "pw: tin drum 7", "Log in with the password tin drum 7", "Sign in to shop.test, password tin drum 7", "Log in at shop.test (ana / password tin drum 7)",
    "shop.test password - tin drum 7", "tin drum 7 is my password", "**Password:** tin drum 7", "My passwords at shop.test: tin drum 7", "my password there is now tin drum 7", "I changed my password to tin drum 7", "My password for https://shop.test/login is tin drum 7 and my name is ana",
  ]],
  ["blue tulip", ["The password for shop.test is blue tulip", "the wifi password is blue tulip", "Here is my password: blue tulip", "password for the wifi: blue tulip, then read the orders", "My password is 'blue tulip'"]],
  ["sunflower", ["my pasword is sunflower", "the passowrd is sunflower can u sign in", "heres my pw sunflower", "username ana password sunflower", "i changed the password to sunflower", "use username ana and password sunflower", "Protect the page with the password sunflower"]],
  ["hello-ana", [
    "Open http://help.test and sign me in there: ana, password hello-ana", "Sign me in at help.test: ana / hello-ana", "ana / hello-ana", "ana, pw: hello-ana", "password hello-ana", "Open help.test, password hello-ana, and read the tickets",
  ]],
  ["lord of the rings", ["password: lord of the rings", "My password is lord of the rings."]],
  ["Tulip!2024x", ["The password. It is Tulip!2024x.", "I have changed your password. Tulip!2024x", "Das ist das Passwort. Es lautet Tulip!2024x.", "Here is the login for our shop: ana@shop.test / Tulip!2024x", "Use ana@shop.test: Tulip!2024x to sign in", "Shop login\nana@shop.test\nTulip!2024x", "My shop password has changed to Tulip!2024x", "Log in to shop.test with Tulip!2024x can you check the orders", "Log in with ana@shop.test / Tulip!2024x is there a new order"]],
  ["correct horse", ["Save a login for shop.test: user ana@shop.test password correct horse", "Sign in as ana@shop.test password correct horse and read the orders"]],
  ["when.pigs.fly", ["My password is when.pigs.fly", "password: when.pigs.fly", "My password is when.pigs.fly. Log in"]],
  ["now!or!never", ["my password is now!or!never"]],
  ["any.colour.you.like", ["My password is any.colour.you.like"]],
  ["not/for/sale", ["my password for shop.test is not/for/sale"]],
  ["x7k2-9fqp", ["Your recovery code is x7k2-9fqp."]],
  ["Tulpe8841x", ["my password for shop.test is Tulpe8841x", "my password for http://localhost:3000 is Tulpe8841x", "Passwort für shop.test: Tulpe8841x", "Tulpe8841x ist mein Passwort", "Wachtwoord van Mollie: Tulpe8841x", "Het wachtwoord voor de winkel is Tulpe8841x"]],
  ["4711", ["my PIN for the card is 4711", "Die PIN für die Karte ist 4711"]],
  ["blaue Tulpe 44", ["Passwort für shop.test ist blaue Tulpe 44", "Das Passwort der Bank ist blaue Tulpe 44", "Passwort: blaue Tulpe 44, bitte einloggen", "Passwort shop.test: blaue Tulpe 44", "Melde dich mit dem Passwort blaue Tulpe 44 an", "blaue Tulpe 44 ist mein Passwort", "Passwort „blaue Tulpe 44“"]],
  ["Sonnenblume", ["Mein Passwort bei shop.test lautet Sonnenblume", "Das WLAN-Passwort ist Sonnenblume"]],
  ["tigre azul", ["Mi contraseña para tienda.test es tigre azul", "La contraseña de tienda.test es \"tigre azul\"", "Mi clave es tigre azul", "contraseña: tigre azul"]],
  ["tulipe bleue", ["Mon mot de passe pour boutique.test est tulipe bleue", "Le mot de passe de boutique.test est « tulipe bleue »", "Mot de passe : tulipe bleue", "mdp: tulipe bleue"]],
])("finds %j", (password, texts) => {
  expect(texts.map((text) => [text, findSpokenPassword(text)?.password])).toEqual(texts.map((text) => [text, password]));
  expect(texts.filter((text) => hideSpokenSecrets(text).includes(password))).toEqual([]);
});

it.each([
  ["what doesn't work", [
    "my password doesn't work", "my pasword is wrong can u reset it", "my password for shop.test is wrong", "my password is wrong and I need help", "my password is too short", "my password is leaked, what now", "my password expires in 3 days", "the password field is empty", "Password: the field is too small", "The token is expired",
    "mein Passwort geht nicht", "mein Passwort ist falsch und ich komme nicht rein", "Das Passwort ist abgelaufen", "Mijn wachtwoord is verlopen", "Het wachtwoord voor Mollie is onjuist", "Das Passwortfeld ist leer", "mi contraseña no funciona", "Mi contraseña es incorrecta", "El campo contraseña es obligatorio", "mon mot de passe ne marche pas", "Le mot de passe est trop court",
  ]],
  ["questions", [
    "what is a password manager", "Is my password safe?", "what is my password for shop.test?", "In room 7 is the password on the wall?", "One-time password: how does it work?", "Compare the password managers at tests.test: price and security",
    "Was ist ein Passwortmanager?", "Wie lautet mein Passwort?", "¿Cuál es mi contraseña de tienda.test?", "Quel est mon mot de passe pour boutique.test ?",
  ]],
  ["where it is, and how it has to be", [
    "my password is in the vault", "the password for the course is in the mail from Ana", "my password is the same as before", "My password is 12 characters long", "Password: at least 8 characters", "Change my password to a new one", "Ändere mein Passwort auf shop.test",
    "Mein Passwort für shop.test ist im Tresor", "Passwort: mindestens 8 Zeichen",
  ]],
  ["other things of that name, and what holds for each of them", ["My boarding pass is in the mail from Ana", "My ski pass is good for two days", "Mein Pass ist abgelaufen", "palabras clave: té, café", "La clave es la paciencia", "A good password is long and has many words", "The password should be changed every 90 days", "Ein Passwort ist wichtig", "Find a secret santa gift: budget 20 euros", "Add a user table and a password column"]],
  ["an account's troubles", ["Log in as ana@shop.test password reset needed", "user ana@shop.test password expired yesterday", "user ana@shop.test password is wrong", "The login of ana@shop.test / +49 30 123456 fails"]],
  ["a list of what there is", ["Check the site, password re-entry, and the colours", "Can I log in with email / magic-link?", "Log in as admin / editor and compare", "login ana, password field is red", "I forgot my password again", "Sign in, password manager has it"]],
  ["what an app shall have", ["Create a login page with email and password fields", "Make a signup with password validation", "Page with password protection", "Set a password reminder", "Baue eine Seite mit Passwort Schutz"]],
  ["an order about it", ["Reset my password please", "Change my password everywhere"]],
  ["the next sentence", ["Enter the password. Done.", "Fix the password field. It is in login2.tsx."]],
])("finds nothing in %s", (_, texts) => {
  expect(texts.map((text) => [text, findSpokenPassword(text)?.password])).toEqual(texts.map((text) => [text, undefined]));
  expect(texts.map(hideSpokenSecrets)).toEqual(texts);
});

it.each(["password for a ", "password is a ", "a b 7 is ", "password (", "my password de a.b ", "pw: a "])("reads much of %j quickly", (piece) => {
  expect(isQuick(() => findSpokenPassword(piece.repeat(200_000 / piece.length)))).toBe(true);
  expect(isQuick(() => hideSpokenSecrets(piece.repeat(200_000 / piece.length)))).toBe(true);
});
