export interface Question {
  readonly question: string;
  readonly header: string;
  readonly options: readonly { readonly label: string; readonly description: string }[];
  readonly multiple?: boolean;
  readonly custom?: boolean;
}

export interface QuestionRequest {
  readonly id: string;
  readonly sessionID: string;
  readonly questions: readonly Question[];
  readonly tool: { readonly messageID: string; readonly callID: string };
}

/** Where the model's questions wait for the person's answers. */
export interface QuestionDesk {
  /** One list of answers a question; all of them are empty when the person put the questions aside. */
  ask(
    request: Omit<QuestionRequest, 'id'> & { readonly directory: string; readonly abort: AbortSignal },
  ): Promise<readonly (readonly string[])[]>;
  pending(directory: string): readonly QuestionRequest[];
  /** False when nobody waits under that id. */
  reply(id: string, answers: readonly (readonly string[])[]): boolean;
  drop(sessionID: string): void;
}
