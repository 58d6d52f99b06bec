/*
 * Builds the 3D arrow and all that is needed to draw it, but draws no frame itself. One flat
 * outline is the source of the solid body, its rim and its shadow, which are grouped with a ring
 * so that they move as one. The caller gets the parts along with renderer, scene and camera, poses
 * them and renders; the size follows the window by itself.
 */
import * as THREE from './library.ts';

/** The tip points up; laid flat it points into the scene. */
const OUTLINE: ReadonlyArray<[x: number, y: number]> = [
  [0, 1.42],
  [0.55, 0.5],
  [0.24, 0.5],
  [0.24, -1.1],
  [-0.24, -1.1],
  [-0.24, 0.5],
  [-0.55, 0.5],
];
/**
 * From tip to tail of the outline, 1.42 + 1.1. Change both together, since the renderer scales the
 * arrow to the screen by this.
 */
export const ARROW_LENGTH = 2.52;
const FIELD_OF_VIEW = 55;
const SHARPEST = 2;

const flat = (color: number, opacity: number) => new THREE.MeshBasicMaterial({ color, opacity, transparent: true, side: THREE.DoubleSide });

function buildArrow() {
  const outline = new THREE.Shape(OUTLINE.map(([x, y]) => new THREE.Vector2(x, y)));
  const bodyMaterial = new THREE.MeshPhongMaterial({
    color: 0x00e5ff,
    emissive: 0x006d88,
    emissiveIntensity: 1.05,
    shininess: 95,
    transparent: true,
    opacity: 0.94,
    side: THREE.DoubleSide,
  });
  // Centred, so that the arrow turns and grows about its middle and not about the outline's own
  // origin.
  const solid = new THREE.ExtrudeGeometry(outline, { depth: 0.075, bevelThickness: 0.022, bevelSize: 0.022, bevelSegments: 2 }).center();
  const body = new THREE.Mesh(solid, bodyMaterial);
  // A rim, so that the arrow stands out from a bright road as well.
  const glow = new THREE.Mesh(new THREE.ShapeGeometry(outline).center(), flat(0x7b2fff, 0.85));
  const ringMaterial = flat(0xbb66ff, 0.56);
  const ring = new THREE.Mesh(new THREE.RingGeometry(0.34, 0.43, 48), ringMaterial);
  const shadow = new THREE.Mesh(new THREE.ShapeGeometry(outline).center(), flat(0x000000, 0.24));
  body.position.y = 0.055;
  glow.position.y = -0.01;
  glow.scale.set(1.2, 1.09, 1);
  ring.position.set(0, -0.96, 0.035);
  shadow.position.y = -0.045;

  const arrow = new THREE.Group();
  for (const part of [body, glow, ring, shadow]) {
    // A quarter turn back lays each part flat: its y axis now points away from the viewer.
    // Positions are still in the group's axes, where y is up, so the shadow lies lowest.
    part.rotation.x = -Math.PI / 2;
    arrow.add(part);
  }
  return { arrow, body, bodyMaterial, ring, ringMaterial, shadow };
}

/** The arrow, its lights and the eye that looks at it, drawn into a canvas that lets the road through. */
export function buildScene(canvas: HTMLCanvasElement) {
  const renderer = new THREE.WebGLRenderer({ canvas, alpha: true, antialias: true, powerPreference: 'high-performance' });
  renderer.setPixelRatio(Math.min(devicePixelRatio, SHARPEST));
  renderer.setClearColor(0x000000, 0);
  const scene = new THREE.Scene();
  const camera = new THREE.PerspectiveCamera(FIELD_OF_VIEW, 1, 0.1, 100);
  const cyan = new THREE.PointLight(0x00f5ff, 6, 20);
  const violet = new THREE.PointLight(0xaa44ff, 3, 12);
  cyan.position.set(0, 3, 2);
  violet.position.set(0, -2, 2);
  const parts = buildArrow();
  scene.add(new THREE.AmbientLight(0xffffff, 0.7 * Math.PI), cyan, violet, parts.arrow);

  const fit = () => {
    // False leaves the canvas's CSS size to the page; only the drawing buffer changes.
    renderer.setSize(innerWidth, innerHeight, false);
    camera.aspect = innerWidth / innerHeight;
    // A new aspect has no effect on the picture until the projection is computed again.
    camera.updateProjectionMatrix();
  };
  fit();
  addEventListener('resize', fit);
  return {
    ...parts,
    renderer,
    scene,
    camera,
    // The field of view is vertical, so half of it, 27.5°, gives half the height, and the aspect
    // makes that a width: at 6.8 about 3.54 times the aspect.
    halfWidthAt: (distance: number) => Math.tan((FIELD_OF_VIEW * Math.PI) / 360) * distance * camera.aspect,
  };
}

export { THREE };
export type ArrowScene = ReturnType<typeof buildScene>;
