/*
 * Creates or replaces a text file: the path that the model gives is turned into a place by enter,
 * and the content is then saved there through inTurn.
 */
import { z } from 'zod';
import { defineTool } from './define-tool.ts';
import { enter } from './place.ts';
import { inTurn, saveText } from './text-file.ts';

export const writeTool = defineTool({
  id: 'write',
  description: 'Creates a text file, or replaces all that one holds. To change a part of a file use edit.',
  args: {
    filePath: z.string().min(1).describe("The file's path, absolute or within the chat's folder"),
    content: z.string().describe('All that the file is to hold'),
  },
  async execute({ filePath, content }, call) {
    const place = await enter(call, 'write', filePath);
    // The save is passed as a function, so that inTurn and not this line starts it.
    await inTurn(place, () => saveText(place, content));
    return { title: place.name, output: `Wrote ${place.name}.` };
  },
});
