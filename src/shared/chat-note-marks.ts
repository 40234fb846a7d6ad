/** In the metadata of a text that the application says in a chat: its kind, and what is shown in its place. */
export const NOTE_KIND_MARK = 'orvantaNote';
export const NOTE_LABEL_MARK = 'orvantaNoteLabel';
