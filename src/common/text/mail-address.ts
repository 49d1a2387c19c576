/** Finds all of them in a text, also "ana@gmail". Whom a message goes to says nothing about the site that a task is about. */
export const mailAddress = /(?<![\w.+-])[\w.+-]+@[\wÀ-ž-]+(?:\.[\wÀ-ž-]+)*/g;
