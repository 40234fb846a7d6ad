// Why a question never got to the model: the engine asks the program for the person's session token before each request.

/** The program has ended without a word, and its engine goes on for a while. */
export const APPLICATION_GONE = 'Orvanta has ended';
export const NO_SESSION_TOKEN = 'Orvanta has no session token; sign in again';
