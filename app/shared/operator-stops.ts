/** What closes the output of a run that a stop of its account cut off. */
export const ACCOUNT_STOP_OUTPUT_SUFFIX =
  '\nAccount stopped during execution. Reconcile the game state in game before another command.'

/** What closes the output of a run that a stop of all accounts cut off. */
export const BOT_STOP_OUTPUT_SUFFIX =
  '\nBot stopped during execution. Reconcile the game state in game before another command; submitted game actions cannot be undone.'

/** What closes the output of a run that was still running when the system ended. */
export const DESKTOP_STOP_OUTPUT_SUFFIX =
  '\nDesktop stopped during this command. Reconcile the game state in game; the command is never replayed.'

/** What closes the output of a run whose game went away or changed its account. */
export const CLIENT_DISCONNECT_OUTPUT_SUFFIX =
  '\nRaid client disconnected or changed identity during execution. Reconcile from a fresh read before another command.'
