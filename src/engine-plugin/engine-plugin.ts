import type { ToolMaker } from './engine-interface.ts';
import { orvantaBrowser } from './orvanta-browser.ts';
import type { PluginSettings } from './plugin-settings.ts';

// This module becomes the text of a file. What stands before it there is written anew at each start of the engine.
declare const tool: ToolMaker;
declare const ORVANTA_SETTINGS: PluginSettings;

export const OrvantaBrowser = orvantaBrowser(tool, ORVANTA_SETTINGS);
