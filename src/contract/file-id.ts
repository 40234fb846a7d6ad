/** How the server names a stored file. */
export const FILE_ID_PATTERN = /^fil_[0-9a-f]{32}$/;
