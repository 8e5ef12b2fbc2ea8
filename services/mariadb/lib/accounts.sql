-- Every user of this machine can reach the port and knows this password. The socket is for the site's owner alone.
DELETE FROM mysql.global_priv
  WHERE User = 'root' AND Host <> 'localhost' AND JSON_VALUE(Priv, '$.authentication_string') = PASSWORD('vkqz');
FLUSH PRIVILEGES;
