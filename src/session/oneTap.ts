export async function get_quick() {}
