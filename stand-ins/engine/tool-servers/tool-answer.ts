/*
 * Turns the content blocks of an MCP tool result into the engine's answer: texts are joined into
 * `output`, images become attachments, and a result marked as an error is thrown.
 */
import type { CallToolResult, ContentBlock } from '@modelcontextprotocol/sdk/types.js';
import type { FileContent } from '../conversations/conversation.ts';
import type { ToolAnswer } from '../tools/engine-tool.ts';

/** A result that tells of a failure fails the call, with the server's own words. */
export function toolAnswer({ content, structuredContent, isError }: CallToolResult): ToolAnswer {
  // Blocks without text give an empty string and drop out, so the text "a", an image and the text
  // "b" become "a" and "b" on two lines with no gap between.
  const output = content.map(textOf).filter(Boolean).join('\n');
  if (isError) throw new Error(output || 'The tool failed and did not say why.');
  const attachments = content.flatMap(attachmentOf);
  return {
    output: output || (structuredContent ? JSON.stringify(structuredContent) : ''),
    ...(attachments.length > 0 && { attachments }),
  };
}

function textOf(block: ContentBlock): string {
  if (block.type === 'text') return block.text;
  if (block.type === 'resource') return 'text' in block.resource ? block.resource.text : block.resource.uri;
  return block.type === 'resource_link' ? `${block.name}: ${block.uri}` : '';
}

function attachmentOf(block: ContentBlock): readonly FileContent[] {
  if (block.type !== 'image') return [];
  return [{ type: 'file', mime: block.mimeType, url: `data:${block.mimeType};base64,${block.data}` }];
}
