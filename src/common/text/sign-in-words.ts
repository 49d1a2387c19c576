/** What pages write in English, German, French, Spanish, Italian, Portuguese and Dutch, as parts of patterns. */
export const signInWords = {
  signIn: "(?:sign|log) ?in|log ?on|anmelden|einloggen|se connecter|connexion|iniciar sesi[oó]n|acceder|ingresar|entrar|accedi|inloggen|aanmelden",
  password: "password|passwort|kennwort|mot de passe|contraseña|senha|wachtwoord",
};
