const ATOM = /[^<>()[\]\\.,;:\s@"]+/.source
const LOCAL_PART = `${ATOM}(?:\\.${ATOM})*|".+"`
const DOMAIN = /\[\d{1,3}(?:\.\d{1,3}){3}\]|(?:[a-z\d-]+\.)+[a-z]{2,}/.source
const ADDRESS = new RegExp(`^(?:${LOCAL_PART})@(?:${DOMAIN})$`, 'i')

/** An address to which the product's services will send mail. */
export const isDeliverableAddress = (text: string) => ADDRESS.test(text)
