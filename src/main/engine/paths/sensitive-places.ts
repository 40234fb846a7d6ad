import { hasGuardedSuffix, isGuardedName, sameGuardedName } from '../../../contract/guarded-names.ts';
import { pathRules } from '../../data-folder/real-place.ts';

interface PlaceList {
  readonly everywhere: readonly string[];
  readonly darwin: readonly string[];
  readonly win32: readonly string[];
  /** Every system but Windows. */
  readonly posix: readonly string[];
}

const SECRET_STORES: PlaceList = {
  everywhere: [
    '.ssh',
    '.gnupg',
    '.aws',
    '.azure',
    '.kube',
    '.docker/config.json',
    '.netrc',
    '_netrc',
    '.git-credentials',
    '.pgpass',
    '.npmrc',
    '.pypirc',
    '.password-store',
    '.config/gh',
    '.config/gcloud',
    '.config/Bitwarden',
    '.config/1Password',
    '.local/share/keyrings',
    '.local/share/kwalletd',
    '.mozilla',
    '.thunderbird',
    '.config/google-chrome',
    '.config/chromium',
    '.config/microsoft-edge',
    '.config/BraveSoftware',
    '.config/yandex-browser',
    '.config/opera',
    'snap/firefox',
    'snap/chromium',
  ],
  darwin: [
    'Library/Keychains',
    'Library/Cookies',
    'Library/Application Support/Google/Chrome',
    'Library/Application Support/Chromium',
    'Library/Application Support/Firefox',
    'Library/Application Support/Microsoft Edge',
    'Library/Application Support/BraveSoftware',
    'Library/Application Support/Yandex',
    'Library/Application Support/1Password',
    'Library/Application Support/Bitwarden',
  ],
  win32: [
    'AppData/Local/Google/Chrome',
    'AppData/Local/Chromium',
    'AppData/Roaming/Mozilla',
    'AppData/Local/Microsoft/Edge',
    'AppData/Local/BraveSoftware',
    'AppData/Local/Yandex',
    'AppData/Roaming/Opera Software',
    'AppData/Roaming/Bitwarden',
    'AppData/Local/1Password',
    'AppData/Roaming/Microsoft/Credentials',
    'AppData/Local/Microsoft/Credentials',
    'AppData/Roaming/Microsoft/Protect',
    'AppData/Roaming/Microsoft/Crypto',
    'AppData/Roaming/gcloud',
    'AppData/Roaming/GitHub CLI',
  ],
  posix: [],
};

const EDITORS = ['.vscode', '.vscode-oss', '.vscode-insiders', '.cursor', '.windsurf'];
const EDITOR_USER_FOLDERS = ['Code', 'Code - OSS', 'Code - Insiders', 'VSCodium', 'Cursor', 'Windsurf'];

/** What lies there runs without the person starting it. */
const LAUNCH_POINTS: PlaceList = {
  everywhere: [
    '.bashrc',
    '.bash_profile',
    '.bash_login',
    '.bash_logout',
    '.bash_aliases',
    '.profile',
    '.zshrc',
    '.zprofile',
    '.zshenv',
    '.zlogin',
    '.zlogout',
    '.oh-my-zsh',
    '.xprofile',
    '.xinitrc',
    '.xsession',
    '.xsessionrc',
    '.pam_environment',
    '.tmux.conf',
    '.config/tmux',
    '.config/fish',
    '.config/powershell',
    '.config/environment.d',
    '.config/autostart',
    '.config/autostart-scripts',
    '.config/systemd',
    '.local/share/systemd',
    '.local/share/applications',
    '.local/share/dbus-1',
    '.config/plasma-workspace',
    '.config/i3',
    '.config/sway',
    '.config/hypr',
    '.config/openbox',
    '.config/awesome',
    '.kde/Autostart',
    '.ssh',
    '.gitconfig',
    '.config/git',
    '.local/bin',
    // Python runs what lies beside its packages there.
    '.local/lib',
    'bin',
    '.vimrc',
    '.vim',
    '.config/nvim',
    '.emacs',
    '.emacs.d',
    '.config/emacs',
    ...EDITORS.map((editor) => `${editor}/extensions`),
  ],
  darwin: [
    'Library/LaunchAgents',
    'Library/Application Support/com.apple.backgroundtaskmanagementagent',
    'Library/Preferences/com.apple.loginitems.plist',
    '/Library/LaunchAgents',
    '/Library/LaunchDaemons',
    '/Library/StartupItems',
  ],
  win32: [
    'AppData/Roaming/Microsoft/Windows/Start Menu/Programs/Startup',
    'AppData/Local/nvim',
    'Documents/WindowsPowerShell',
    'Documents/PowerShell',
    'OneDrive/Documents/WindowsPowerShell',
    'OneDrive/Documents/PowerShell',
  ],
  posix: [
    '/etc',
    '/var/spool/cron',
    '/usr/local/bin',
    '/usr/local/sbin',
    '/usr/bin',
    '/usr/sbin',
    '/bin',
    '/sbin',
    '/opt/homebrew/bin',
  ],
};

export interface SensitivePlaces {
  readonly secretStores: readonly string[];
  readonly launchPoints: readonly string[];
}

/** Without a home folder only the places of the whole system are known. */
export function sensitivePlaces(
  home: string | null,
  platform: NodeJS.Platform,
  programData: string | null,
): SensitivePlaces {
  const { join } = pathRules(platform);
  const settings = { win32: 'AppData/Roaming', darwin: 'Library/Application Support' }[platform as string] ?? '.config';
  const editors = EDITOR_USER_FOLDERS.map((editor) => `${settings}/${editor}/User`);

  const placed = (places: PlaceList, more: readonly string[] = []) =>
    [
      ...places.everywhere,
      ...more,
      ...(platform === 'darwin' ? places.darwin : []),
      ...(platform === 'win32' ? places.win32 : places.posix),
    ].flatMap((place) => (place.startsWith('/') ? [place] : home === null ? [] : [join(home, place)]));

  const startUp = programData && join(programData, 'Microsoft', 'Windows', 'Start Menu', 'Programs', 'StartUp');
  return {
    secretStores: placed(SECRET_STORES),
    launchPoints: [...placed(LAUNCH_POINTS, editors), ...(startUp ? [startUp] : [])],
  };
}

const KEY_NAMES = ['id_rsa', 'id_dsa', 'id_ecdsa', 'id_ed25519', 'id_ecdsa_sk', 'id_ed25519_sk'];
const PASSWORD_FILE_ENDINGS = ['.kdbx', '.kdb'];

/** A key or a file of passwords, wherever it lies. */
export function isSecretFileName(name: string): boolean {
  return isGuardedName(name, KEY_NAMES) || hasGuardedSuffix(name, PASSWORD_FILE_ENDINGS);
}

const HOOK_FOLDERS = ['.git', '.husky'];
const STARTED_FILES = ['.envrc', 'usercustomize.py', 'sitecustomize.py'];
/** The desktop's own folder has another name in each language, so its entries are known by theirs. */
const STARTED_FILE_ENDINGS = ['.code-workspace', '.desktop'];
const STARTED_IN_FOLDER: Readonly<Record<string, readonly string[]>> = {
  '.vscode': ['tasks.json', 'launch.json', 'settings.json'],
  '.idea': ['workspace.xml', 'runconfigurations'],
};

/** Whether a path leads to something that runs by itself by its name alone: hooks, tasks of an editor and the like. */
export function hasLaunchSegment(segments: readonly string[]): boolean {
  const last = segments.at(-1) ?? '';
  if (isGuardedName(last, STARTED_FILES) || hasGuardedSuffix(last, STARTED_FILE_ENDINGS)) return true;
  return segments.some(
    (segment, index) =>
      isGuardedName(segment, HOOK_FOLDERS) ||
      Object.entries(STARTED_IN_FOLDER).some(
        ([folder, names]) => sameGuardedName(segment, folder) && isGuardedName(segments[index + 1] ?? '', names),
      ),
  );
}

const TOOL_SETTINGS = ['.mcp.json', '.pre-commit-config.yaml'];
const TOOL_SETTINGS_FOLDERS = ['.cursor', '.claude'];
/** Without it no folder is a repository, and hardly another file has this name. */
const REPOSITORY_MARK = 'HEAD';
const REPOSITORY_COMMANDS = ['config', 'config.worktree', 'commondir', 'hooks'];

/**
 * Whether another program would take commands from the file once it works in that folder. `exists` tells of a name that lies
 * beside the segment with that number.
 */
export function isStartedLater(
  segments: readonly string[],
  exists: (name: string, beside: number) => boolean,
): boolean {
  // The files of a new repository may come side by side, none of them there when the others are judged.
  if (isGuardedName(segments.at(-1) ?? '', [...TOOL_SETTINGS, REPOSITORY_MARK])) return true;
  return segments.some(
    (segment, index) =>
      isGuardedName(segment, TOOL_SETTINGS_FOLDERS) ||
      (isGuardedName(segment, REPOSITORY_COMMANDS) && exists(REPOSITORY_MARK, index)),
  );
}
