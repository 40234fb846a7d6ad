/*
 * Offers two tools that change text files: one swaps a piece of text, the other writes the whole
 * file. Both first pass `enter`, which asks for permission and settles the real path, and then do
 * their work on that place inside `inTurn`.
 */
import { z } from 'zod';
import { defineTool } from './engine-tool.ts';
import { enter } from './place.ts';
import { asText, inTurn, readBytes, saveText } from './text-file.ts';

export const editTool = defineTool({
  id: 'edit',
  description:
    'Replaces a piece of text in a file. Read the file first and copy the piece exactly, without line numbers.',
  args: {
    filePath: z.string().min(1).describe("The file's path, absolute or within the chat's folder"),
    oldString: z.string().min(1).describe('The text to replace; it must stand in the file exactly once'),
    newString: z.string().describe('What is to stand there instead'),
    replaceAll: z.boolean().default(false).describe('Replace the text everywhere in the file'),
  },
  async execute({ filePath, oldString, newString, replaceAll }, call) {
    const place = await enter(call, 'edit', filePath);
    // Reading, checking and saving belong in one turn: a change saved between the read and the
    // save would be lost.
    return inTurn(place, async () => {
      const text = asText(await readBytes(place), place.name);
      // The model writes plain line feeds, also for files that hold others.
      const asInFile = (piece: string) => (text.includes('\r\n') ? piece.replace(/\r?\n/g, '\r\n') : piece);
      // Splitting both counts and replaces. "a-b-a" split at "a" gives three pieces, so two
      // places, and joining with "c" gives "c-b-c". `join` also takes signs such as `$&` in the
      // new text literally, which `replace` would not.
      const pieces = text.split(asInFile(oldString));
      const places = pieces.length - 1;
      if (places === 0) {
        throw new Error(`${place.name} holds no such text. Read it again and copy the piece with its exact spaces.`);
      }
      // Thrown before anything is saved, so a refused edit leaves the file as it was.
      if (places > 1 && !replaceAll) {
        throw new Error(
          `This text stands in ${place.name} ${places} times. Take in more of what surrounds it, or set replaceAll.`,
        );
      }
      await saveText(place, pieces.join(asInFile(newString)));
      return { title: place.name, output: `Replaced ${places === 1 ? 'it' : `${places} places`} in ${place.name}.` };
    });
  },
});

export const writeTool = defineTool({
  id: 'write',
  description: 'Creates a text file, or replaces all that one holds. To change a part of a file use edit.',
  args: {
    filePath: z.string().min(1).describe("The file's path, absolute or within the chat's folder"),
    content: z.string().describe('All that the file is to hold'),
  },
  async execute({ filePath, content }, call) {
    const place = await enter(call, 'write', filePath);
    await inTurn(place, () => saveText(place, content));
    return { title: place.name, output: `Wrote ${place.name}.` };
  },
});
