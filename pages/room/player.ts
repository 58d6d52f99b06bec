/** Plays what a post has linked to: stands in for the player pages of outside services. */
const [, , , kind, id = ''] = location.pathname.split('/');
const player = document.createElement(kind === 'video' ? 'video' : 'audio');
player.controls = true;
player.preload = 'metadata';
player.src = kind === 'video' ? `/uploads/clips/${encodeURIComponent(id)}.mp4` : '/uploads/evening-tune.mp3';
document.body.append(player);
