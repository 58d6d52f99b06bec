/**
 * Makes an iPhone of a desktop's WebKit: where it is, and a voice that drops every line, and tells nobody, until one is
 * spoken in answer to a tap on this very page. Runs before a page's own scripts.
 */
if (!window.saidByIPhone) {
  const HERE = { latitude: 42.3601, longitude: -71.0589, accuracy: 5, speed: 0, heading: null, altitude: null, altitudeAccuracy: null };
  const tell = (listener) => setTimeout(() => listener({ coords: HERE, timestamp: Date.now() }), 20);
  const position = { getCurrentPosition: tell, watchPosition: (listener) => setInterval(tell, 1000, listener), clearWatch: clearInterval };
  Object.defineProperty(Navigator.prototype, 'geolocation', { get: () => position });

  let isTapped = false;
  const noteTap = ({ isTrusted }) => {
    isTapped = isTrusted;
    setTimeout(() => (isTapped = false));
  };
  addEventListener('click', noteTap, true);

  const said = { heard: [], lost: [] };
  window.saidByIPhone = said;
  let isAwake = false;
  let last = Promise.resolve();
  const speak = (line) => {
    isAwake ||= isTapped;
    if (line.text) said[isAwake ? 'heard' : 'lost'].push(line.text);
    if (!isAwake) return;
    const after = (ms, event) => () => new Promise((resolve) => setTimeout(() => resolve(line.dispatchEvent(new Event(event))), ms));
    last = last.then(after(20, 'start')).then(after(line.text.length * 20, 'end'));
  };
  const voice = Object.assign(new EventTarget(), { speak, getVoices: () => [{ lang: 'en-US' }], cancel() {}, resume() {} });
  Object.defineProperty(window, 'speechSynthesis', { value: voice });
  window.SpeechSynthesisUtterance = class extends EventTarget {
    constructor(text) {
      super();
      this.text = text;
    }
  };

  // Drawn without a graphics card, a map would take the machine from the other tests. The app guides without one, too.
  const { getContext } = HTMLCanvasElement.prototype;
  HTMLCanvasElement.prototype.getContext = function (kind, ...options) {
    return kind.startsWith('webgl') ? null : getContext.call(this, kind, ...options);
  };
}
