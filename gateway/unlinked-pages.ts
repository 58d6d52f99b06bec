const RESET = '/_KT_RUNTIME_RESET_20260619_051712';
const RUNTIME_RESET = `${RESET}/korvel-tambo-shell`;
const SHELL_RESET = '/_KT_SHELL_RESET_20260619_050607/korvel-tambo-shell';
const BACKUPS = '/korvel-tambo-shell/_backups';

/** Earlier pages that nothing links any more, at the addresses that people may have kept: file and addresses. */
export const UNLINKED_PAGES = {
  'unlinked/drive-page.html': [`${RESET}/korvel-tambo-map`],
  'unlinked/scored-garage.html': [`${BACKUPS}/garage.before_premium_hero_20260706_231436`],
  'unlinked/grouped-garage.html': [
    `${BACKUPS}/garage.before_profile_vehicle_rebuild_20260706_230541`,
    `${BACKUPS}/garage.before_theme_20260706_225921`,
  ],
  'unlinked/profile.html': [`${RUNTIME_RESET}/profile`, `${SHELL_RESET}/profile`],
  'unlinked/achievements.html': [`${RUNTIME_RESET}/achievements`, `${SHELL_RESET}/achievements`],
};
