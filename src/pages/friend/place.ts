/** Friend requests come from a place. It is the same for everybody: nobody's own leaves the device. */
export const PLACE = { lng: 116.397428, lat: 39.90923 }
