/*
 * Carries out the system functions on Windows with PowerShell, reg.exe and Explorer. Requests
 * travel to a script in environment variables and clipboard contents on standard input. Scripts
 * whose answer is read go through powershell, which sets the output to UTF-8 first; those that
 * only take input are run by feed, which ignores what they print.
 */
import { poll } from './poll.ts';
import { windowsProxies } from './proxy-settings.ts';
import { feed, launch, outputOf } from './run-program.ts';
import type { ShowFileDialog, System } from './system.ts';

/** Text from outside reaches a script as an environment variable, never as a part of it. */
const powershell = (script: string, environment: NodeJS.ProcessEnv = {}) =>
  outputOf(
    'powershell.exe',
    scriptArguments(`[Console]::OutputEncoding = [Text.Encoding]::UTF8\n${script}`),
    environment,
  );
/**
 * The clipboard and the Windows Forms dialogs work only in a single-threaded apartment, hence
 * -STA.
 */
const scriptArguments = (script: string) => ['-NoProfile', '-NonInteractive', '-STA', '-Command', script];

const THEME_KEY = 'HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Themes\\Personalize';

/**
 * reg.exe prints the number in hexadecimal: 0x0 means that apps are not to be light. Where the
 * value is missing, reg.exe fails and the answer is false.
 */
const prefersDark = () =>
  outputOf('reg.exe', ['query', THEME_KEY, '/v', 'AppsUseLightTheme']).then(
    (answer) => answer.includes('0x0'),
    () => false,
  );

const INTERNET_SETTINGS = 'HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Internet Settings';

const WORK_AREA = `Add-Type -AssemblyName PresentationFramework
$area = [System.Windows.SystemParameters]::WorkArea
@{ width = $area.Width; height = $area.Height } | ConvertTo-Json -Compress`;

/**
 * A filter named "Images" with png and jpg becomes "Images|*.png;*.jpg", the form that Windows
 * Forms expects. The result is handed to ConvertTo-Json as an argument, because a pipe would
 * unroll the list and turn a single path into a bare string. Anything but OK prints null, which
 * the caller reads as cancelled.
 */
const FILE_DIALOG = `Add-Type -AssemblyName System.Windows.Forms
$request = $env:DIALOG_REQUEST | ConvertFrom-Json
$folders = $request.pick -like 'folder*'
$kind = if ($folders) { 'FolderBrowserDialog' } elseif ($request.pick -eq 'save') { 'SaveFileDialog' } else { 'OpenFileDialog' }
$dialog = New-Object "System.Windows.Forms.$kind"
if ($folders) {
  $dialog.Description = $request.title
  $dialog.SelectedPath = $request.folder
} else {
  $dialog.Title = $request.title
  $dialog.InitialDirectory = $request.folder
  $dialog.FileName = $request.name
  $dialog.Filter = ($request.filters | ForEach-Object { $_.name + '|' + (($_.extensions | ForEach-Object { "*.$_" }) -join ';') }) -join '|'
  if ($request.pick -eq 'files') { $dialog.Multiselect = $true }
}
if ($dialog.ShowDialog() -ne 'OK') { 'null' }
elseif ($folders) { ConvertTo-Json -Compress @($dialog.SelectedPath) }
else { ConvertTo-Json -Compress @($dialog.FileNames) }`;

const showFileDialog: ShowFileDialog = async (request) =>
  JSON.parse(await powershell(FILE_DIALOG, { DIALOG_REQUEST: JSON.stringify(request) })) as string[] | null;

/**
 * Node sends a string as UTF-8, so the input is decoded as that and not by the console's code
 * page.
 */
const WRITE_TEXT = `$text = (New-Object IO.StreamReader([Console]::OpenStandardInput(), [Text.Encoding]::UTF8)).ReadToEnd()
Set-Clipboard -Value $text`;

/**
 * Input from a pipe can't be rewound, so all bytes are gathered in memory before the picture is
 * decoded.
 */
const WRITE_PICTURE = `Add-Type -AssemblyName System.Windows.Forms, System.Drawing
$bytes = New-Object IO.MemoryStream
[Console]::OpenStandardInput().CopyTo($bytes)
[System.Windows.Forms.Clipboard]::SetImage([System.Drawing.Image]::FromStream($bytes))`;

export const windows: System = {
  keyNames: {
    command: 'control',
    modifiers: { control: 'Ctrl', alt: 'Alt', shift: 'Shift', meta: 'Win' },
    joint: '+',
  },
  // Waits for the script but drops what it printed, as the caller expects no value.
  open: async (target) => {
    await powershell('Start-Process -FilePath $env:OPEN_TARGET', { OPEN_TARGET: target });
  },
  showFolder: (folder) => explorer(folder),
  showInFolder: (path) => explorer(`/select,${path}`),
  watchDarkness: (listener) => poll(prefersDark, listener),
  workArea: () => powershell(WORK_AREA).then(JSON.parse, () => null),
  showFileDialog,
  showNotification: null,
  clipboard: {
    // Write adds no line break, which ordinary PowerShell output would append to the text.
    readText: () => powershell('[Console]::Out.Write((Get-Clipboard -Raw))'),
    writeText: (text) => feed('powershell.exe', scriptArguments(WRITE_TEXT), text),
    writePicture: (png) => feed('powershell.exe', scriptArguments(WRITE_PICTURE), png),
  },
  // Without a value name, reg.exe lists all values of the key, and windowsProxies picks its own
  // from them. A failure is passed on to the caller.
  proxySettings: async () => windowsProxies(await outputOf('reg.exe', ['query', INTERNET_SETTINGS])),
};

/** Explorer ends with an error code even when all went well. */
const explorer = (argument: string) => launch('explorer.exe', [argument]).catch(() => {});
