/*
 * Sets up the music page in layers. The way back, outbox, storage layer and runtime come first,
 * then the navigation controls, then the player and the parts that list, import and queue songs.
 * The steps share no values here, so their order in the list is the only link between them that
 * this page controls.
 */
import { installInOrder } from '../../browser/install.ts';
import { sweepAudio } from '../../music/audio-sweep.ts';
import { installImport } from '../../music/import-songs.ts';
import { installLibrary } from '../../music/library.ts';
import { installNowPlaying } from '../../music/now-playing.ts';
import { installPlayer } from '../../music/player.ts';
import { installPlaylists } from '../../music/playlists.ts';
import { installQueueSheet } from '../../music/queue-sheet.ts';
import { installSources } from '../../music/sources.ts';
import { installSpotify } from '../../music/spotify.ts';
import { installData } from '../../shell/data.ts';
import { installNavRouter } from '../../shell/nav-router.ts';
import { installOutbox } from '../../shell/outbox.ts';
import { installRuntime } from '../../shell/runtime.ts';
import { installWayBack } from '../../shell/way-back.ts';
import { installBackButton } from '../../ui/back-button.ts';

// The sweep of left-over songs stays last, behind the library, import and queue steps, so that it
// starts only after these have been installed.
installInOrder([
  ['way back to the map', installWayBack],
  ['outbox', installOutbox],
  ['storage layer', installData],
  ['runtime', installRuntime],
  ['bottom bar', installNavRouter],
  ['back button', installBackButton],
  ['player', installPlayer],
  ['now playing', installNowPlaying],
  ['music sources', installSources],
  ['playlists', installPlaylists],
  ['library', installLibrary],
  ['import', installImport],
  ['queue', installQueueSheet],
  ['Spotify', installSpotify],
  ['left-over songs', sweepAudio],
]);
