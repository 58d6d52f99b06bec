/** Which addresses are taken for videos; each place knows its own endings. */
export const VIDEO_ENDINGS = {
  clip: /\.(mp4|mov|webm)$/i,
  tile: /\.(mp4|mov|webm|m4v)$/i,
  channelHero: /\.(mp4|mov|webm|m4v)([?#].*)?$/i,
  channelMedia: /\.(mp4|mov|webm)(\?.*)?$/i,
};
