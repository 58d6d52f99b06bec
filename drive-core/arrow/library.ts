/** What the arrow needs of the 3D library: the rest would only make the page longer to load. */
export {
  AmbientLight,
  DoubleSide,
  ExtrudeGeometry,
  Group,
  Mesh,
  MeshBasicMaterial,
  MeshPhongMaterial,
  PerspectiveCamera,
  PointLight,
  REVISION,
  RingGeometry,
  Scene,
  Shape,
  ShapeGeometry,
  Vector2,
  WebGLRenderer,
} from 'three';
