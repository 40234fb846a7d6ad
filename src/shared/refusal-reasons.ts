/** What the engine is told when a call may not run. The page finds these texts in the call's result, to tell the person why. */
export const REFUSAL_REASONS = {
  engineRules: 'Files that configure the assistant engine (.opencode, opencode.json) cannot be written in any mode.',
  instructions:
    'Instruction files (AGENTS.md, CLAUDE.md, CONTEXT.md) cannot be written here: the engine would load them into every chat. Save the text under another name.',
  appData:
    "This path is the Orvanta app's own data, or a folder that contains it, and cannot be read or changed in any mode. Work with a narrower folder or a specific file instead.",
  launchPoint:
    "Files here run by themselves (at login, in a new shell, on a git command), so the assistant may not change them in any mode, even with the person's permission. Tell the person what to change and let them do it.",
  engineStorage: "This is the assistant engine's own storage: it can be read, but not changed.",
  unverifiable:
    "This path goes through a system or device path whose real target cannot be checked, so it is refused. Use the file's ordinary path instead.",
  adminShare:
    'This path goes through an administrative disk share, which can be this computer under another name, so it is refused. Open the folder through an ordinary share instead.',
  closedAddress:
    'This address leads into this computer or into a network that is closed to the assistant, so it is refused in every mode, whatever the address is called. Do not look for a way around it. Use a public address, or ask the person for the page or its text.',
  unknownAddress:
    'Orvanta could not find out where this address leads, so it was refused. Check its spelling. If it is right, the site may be out of reach now: continue without it or tell the person.',
  unchecked:
    'Orvanta could not check where this request leads, and this chat answers without asking the person, so it was refused. Name the file by its full ordinary path, or ask the person to switch the chat to «Ручной».',
  repeatedCall:
    'You are repeating the same tool call with the same input, and this chat answers without asking the person, so it was refused. Change your approach, or tell the person what is not working.',
  uncheckedConnector:
    'Orvanta could not read which connector tool this call runs or with what arguments, and this chat answers without asking the person, so it was refused. Call the tool again with its full name, or ask the person to switch the chat to «Ручной».',
  irreversible:
    'Only the person saves, sends, deletes or pays on a website, in every mode. Tell them what you prepared and ask them to press the button themselves.',
};
