import { spawnSync } from 'node:child_process';

const WALLS = ['--unshare-all', '--unshare-user', '--disable-userns', '--ro-bind', '/', '/'];

/** Where the system has no walls to put around a cell, there are no cells. */
export const hasWalls = spawnSync('bwrap', [...WALLS, '/usr/bin/python3', '-V']).status === 0;
