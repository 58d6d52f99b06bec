const SIZE = 80;

/** An arrow on a white disc: it reads on every road and every route line. Its tip points up, which is north until it is turned. */
export function drawDriver(): HTMLCanvasElement {
  const canvas = Object.assign(document.createElement('canvas'), { width: SIZE, height: SIZE });
  canvas.style.pointerEvents = 'none';
  // Above the badges of the road.
  canvas.style.zIndex = '1';
  const pen = canvas.getContext('2d');
  if (!pen) return canvas;
  pen.translate(SIZE / 2, SIZE / 2);
  pen.beginPath();
  pen.arc(0, 0, 32, 0, 2 * Math.PI);
  pen.shadowColor = 'rgba(0,0,0,0.6)';
  pen.shadowBlur = 8;
  pen.fillStyle = '#fff';
  pen.fill();
  pen.shadowBlur = 0;
  pen.strokeStyle = '#12002b';
  pen.lineWidth = 5;
  pen.stroke();
  pen.beginPath();
  pen.moveTo(0, -24);
  pen.lineTo(18, 18);
  pen.lineTo(0, 9);
  pen.lineTo(-18, 18);
  pen.closePath();
  pen.fillStyle = '#7b18ff';
  pen.fill();
  return canvas;
}
