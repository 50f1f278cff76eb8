/** The beginning of every query that gives rows of the kind `MessageWithFile` */
export const MESSAGE_WITH_FILE = `SELECT Messages.*,
  Chatappendixs.id AS Chatappendixsid, Chatappendixs.uuid AS Chatappendixsuuid, Chatappendixs.content AS Chatappendixscontent
  FROM Messages LEFT JOIN Chatappendixs ON Chatappendixs.id = Messages.appendixId`
