/** Where pages find what they would otherwise ask the internet for, when the embedded backend serves them. */
export const embeddedAddresses = {
  KT_MAP_STYLE: '/api/korvel-tambo/map/day.json',
  KT_MAP_STYLE_NIGHT: '/api/korvel-tambo/map/night.json',
  KT_OVERPASS: '/api/korvel-tambo/map/overpass',
  KT_SPOTIFY_API: '/api/music/spotify/service',
  KT_GEOCODER: '/api/korvel-tambo/map/geocoder',
  KT_VIDEO_SITE: 'video.korvel.invalid',
  KT_VIDEO_PLAYER: '/media/player/video/',
  KT_MUSIC_SITE: 'music.korvel.invalid',
  KT_MUSIC_PLAYER: '/media/player/track/',
};
