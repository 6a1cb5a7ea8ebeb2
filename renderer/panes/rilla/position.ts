const fresh = { enableHighAccuracy: true, timeout: 10_000, maximumAge: 0 };

/** Where this computer is now, as the site wants it told. Fails with a text for the user. */
export function readPosition(): Promise<Record<"latitude" | "longitude" | "accuracy_m", number>> {
  return new Promise((resolve, reject) => {
    if (!navigator.geolocation)
      throw new Error("Máy này không có định vị GPS để chấm công (navigator.geolocation).");
    navigator.geolocation.getCurrentPosition(
      ({ coords: { latitude, longitude, accuracy } }) =>
        resolve({ latitude, longitude, accuracy_m: accuracy }),
      ({ message }) => reject(new Error(`Không lấy được vị trí GPS: ${message}`)),
      fresh,
    );
  });
}
