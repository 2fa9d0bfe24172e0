export default {
  common: {
    didNotWork: "Cela n'a pas marché",
    quitApp: 'Quitter Radadaz Ozoraro',
    stopSharingSignOut: 'Arrêter le partage et se déconnecter',
    shareThisComputer: 'Partager les caméras de cet ordinateur',
    installService: 'Installer le service de relais',
    watching: 'Spectateurs\u00A0: {count}',
    noIpCamera: 'Pas encore de caméra Wi-Fi dans votre compte',
    resumeSharing: 'Reprendre le partage',
    pauseSharing: 'Mettre le partage en pause',
  },
  tray: {
    openApp: 'Ouvrir Radadaz Ozoraro',
    cameraSharingSettings: 'Paramètres du partage des caméras…',
    installService: 'Installer le service de relais…',
    signIn: 'Se connecter pour partager des caméras…',
    darkScreenMode: 'Mode écran sombre',
    startAtLogin: "Lancer à l'ouverture de session",
    quit: 'Quitter',
    quitKeepShared: 'Quitter (les caméras restent partagées)',
    cameraLine: '{name} : {status}',
    cameraLineViewers: '{name} : {status} · Spectateurs\u00A0: {count}',
  },
  appMenu: {
    closeWindow: 'Fermer la fenêtre',
  },
  status: {
    overall: {
      notRunning: 'Service de relais arrêté',
      signedOut: 'Pas de partage : connectez-vous pour partager des caméras',
      paused: 'Partage en pause',
      idle: 'Aucune caméra Wi-Fi à partager',
      connecting: 'Connexion…',
      sharing: 'Caméras partagées',
      partial: 'Certaines caméras partagées',
      error: 'Caméras non partagées : intervention nécessaire',
      premiumRequired: 'Premium nécessaire pour partager des caméras hors de chez vous',
      signInAgain: 'Reconnectez-vous pour continuer à partager des caméras',
      sharingCount: 'Caméras partagées ({shared} sur {total})',
      partialCount: 'Certaines caméras partagées ({shared} sur {total})',
    },
    camera: {
      checking: 'Vérification…',
      needsLogin: "Nom d'utilisateur et mot de passe de la caméra nécessaires",
      unreachable: 'Inaccessible depuis cet ordinateur',
      otherDevice: 'Un autre appareil répond à son adresse',
      unverified: "Impossible de vérifier qu'il s'agit de la caméra",
      notPrivate: "Son adresse n'est pas sur votre réseau domestique",
      connecting: 'Connexion…',
      sharing: 'Partagée',
      loginRefused: "La caméra a refusé le nom d'utilisateur ou le mot de passe",
      streamError: "La vidéo n'a pas pu démarrer",
      replaced: 'Un autre ordinateur partage cette caméra',
      premiumRequired: 'Premium nécessaire',
      paused: 'En pause',
      removed: "N'est plus disponible",
      disabled: 'Non partagée depuis cet ordinateur',
    },
    sleepNote: "Partage rétabli après la mise en veille de l'ordinateur pendant {minutes} min",
    premiumHelp:
      "Premium est nécessaire pour partager des caméras Wi-Fi avec des membres de la famille lorsqu'ils ne sont pas chez vous. Achetez Premium dans les Paramètres de l'app Dormelo sur votre téléphone Android. Si le propriétaire de la famille a Premium, tous les membres de la famille en profitent.",
    noRelay: "Le service de relais n'est pas en cours d'exécution",
    noRelayNotInstalled: "Le service de relais n'est pas installé",
    noAudio:
      'Pas de son. La caméra envoie le son dans un format que le service de relais ne peut pas transmettre. Réglez le son de la caméra sur G.711 ou installez ffmpeg sur cet ordinateur.',
  },
  power: {
    default: "L'ordinateur peut se mettre en veille et arrêter le partage",
    onBattery: {
      title: "Sur batterie : l'ordinateur peut se mettre en veille et arrêter le partage",
      darwin:
        'Branchez le Mac sur le secteur. Sur batterie, macOS peut se mettre en veille même si Radadaz Ozoraro lui demande de rester éveillé.',
      win32:
        'Branchez le PC. Sur batterie, Windows peut tout de même passer en veille ou en veille prolongée après le délai « Mettre en veille après ».',
    },
    lowPowerMode: {
      title: "Le mode économie d'énergie est activé",
      darwin:
        "Dans Réglages Système, ouvrez Batterie. Réglez « Mode Économie d'énergie » sur « Jamais » ou « Uniquement sur batterie ».",
    },
    lidClosed: {
      title: 'Le capot est fermé : le Mac peut se mettre en veille et arrêter le partage',
      darwin:
        "Gardez le capot ouvert. Pour le laisser fermé, connectez un écran externe et branchez le Mac sur le secteur. C'est ce qu'on appelle le mode clamshell.",
    },
    modernStandby: {
      title: 'Ce PC utilise la Veille moderne',
      win32:
        "Gardez-le branché. Dans Paramètres, ouvrez Système, puis Alimentation et batterie, et réglez « Une fois branché, mettre l'appareil en veille après » sur « Jamais ». Sur batterie, Windows peut tout de même passer en veille.",
    },
    sleepsOnBattery: {
      title: 'Le PC est réglé pour se mettre en veille ou en veille prolongée sur batterie',
      win32:
        'Dans Paramètres, ouvrez Système, puis Alimentation et batterie, puis Écran et mise en veille. Réglez le délai de mise en veille « Sur batterie » sur « Jamais », ou gardez le PC branché.',
    },
    keepAwakeFailed: {
      title: "Impossible de demander à l'ordinateur de rester éveillé",
      darwin:
        "Redémarrez Radadaz Ozoraro. Si le problème persiste, ouvrez Réglages Système, puis Énergie, et activez « Empêcher la mise en veille automatique lorsque l'écran est éteint ».",
      win32:
        "Redémarrez le service de Radadaz Ozoraro, ou réglez le PC pour qu'il ne se mette jamais en veille lorsqu'il est branché.",
    },
  },
  popover: {
    shareCamera: 'Partager cette caméra',
    resumesAt: 'Reprise à {time}',
    sharing: 'Partage',
    pause: 'Pause',
    pauseMenu: 'Pause…',
    pauseOneHour: '1 heure',
    pauseFourHours: '4 heures',
    pauseEightHours: '8 heures',
    pauseUntilResume: "Jusqu'à ce que je reprenne",
    keepAwake: "Garder l'ordinateur éveillé pendant le partage",
    noService: 'Les caméras sont partagées par un petit service qui fonctionne sans cette fenêtre.',
    signedOutText: 'Laissez votre famille regarder vos caméras Wi-Fi hors de chez vous.',
    startAtLogin: "Lancer à l'ouverture de session (dans la barre des menus)",
    openApp: 'Ouvrir Radadaz Ozoraro',
    openAppShort: "Ouvrir l'app",
    stopService: 'Supprimer le service de relais',
    stopServiceShort: 'Supprimer le relais',
    noCameras: 'Pas encore de caméra Wi-Fi dans votre compte.',
  },
  relayPage: {
    camerasTitle: 'Caméras',
    noCameraText:
      "Ajoutez-en une sur la page Caméras avec le bouton + ou « Ajouter une caméra Wi-Fi ». Vous pouvez aussi en ajouter une dans l'app Dormelo sur votre téléphone.",
    enterLogin: "Saisir le nom d'utilisateur et le mot de passe de la caméra",
    changeLogin: "Modifier le nom d'utilisateur et le mot de passe de la caméra",
    thisComputer: 'Cet ordinateur',
    signedInAs: 'Connecté en tant que {email}',
    keepingAwake: 'Ordinateur maintenu éveillé pendant le partage des caméras',
    noServiceText:
      'Radadaz Ozoraro partage vos caméras Wi-Fi grâce à un petit service qui fonctionne sans cette fenêtre.',
    signedOutText:
      "Laissez les membres de la famille regarder vos caméras Wi-Fi lorsqu'ils ne sont pas chez vous. Votre navigateur s'ouvre pour que vous puissiez vous connecter. Nous ne connaissons pas les noms d'utilisateur et les mots de passe de vos caméras. Ils sont chiffrés sur vos appareils et ne sont jamais stockés sans chiffrement sur les serveurs de Dormelo.",
    stopAndSignOutRelay: 'Arrêter le partage et déconnecter le service de relais',
    relayInfo: 'Nom du relais : {label}. Secrets : {store}.',
    alertTitle: 'Partage des caméras',
    stopConfirmTitle: 'Arrêter le partage ?',
    stopConfirmText: 'Les membres de la famille ne verront plus ces caméras via cet ordinateur.',
    loginDialogText:
      "Nom d'utilisateur et mot de passe de la caméra {name}. Nous ne les connaissons pas. Ils sont chiffrés sur vos appareils et ne sont jamais stockés en clair sur les serveurs de Dormelo.",
    loginDialogTitle: "Nom d'utilisateur et mot de passe de la caméra",
  },
  tapo: {
    title: 'Mot de passe du compte TP-Link',
    intro:
      "{name} est une caméra Tapo. Pour parler à votre bébé ou jouer des sons pour dormir, Dormelo a besoin du mot de passe de votre compte TP-Link. C'est le mot de passe avec lequel vous vous connectez à l'app Tapo.",
    note: "Nous ne connaissons pas votre mot de passe TP-Link. Il est chiffré sur vos appareils et n'est jamais stocké en clair sur les serveurs de Dormelo. Activez d'abord « Compatibilité tierce » (Third-Party Compatibility) dans l'app Tapo. Pour trouver cette option, ouvrez « Moi » (Me), puis « Tapo Lab » ou « Services tiers » (Third-Party Services).",
    refused:
      "{name} n'a pas accepté le mot de passe. Vérifiez le mot de passe de votre compte TP-Link et saisissez-le à nouveau.",
    field: 'Mot de passe du compte TP-Link',
    set: 'Définir le mot de passe du haut-parleur',
    saved: 'Mot de passe du haut-parleur enregistré',
    savedUnchecked:
      "Mot de passe du haut-parleur enregistré. La caméra n'a pas encore répondu, le mot de passe n'a donc pas été vérifié.",
    change: 'Modifier',
    remove: 'Retirer',
    removeConfirm:
      'Les membres de la famille ne pourront plus utiliser cet ordinateur pour parler via {name} ni pour y jouer des sons pour dormir.',
    removeTitle: 'Retirer le mot de passe du haut-parleur ?',
    error: "Cela n'a pas marché",
    section: 'Avancé : haut-parleur (Tapo)',
    ariaSet: 'Définir le mot de passe du haut-parleur Tapo de {name}',
    ariaChange: 'Modifier le mot de passe du haut-parleur Tapo de {name}',
    ariaRemove: 'Retirer le mot de passe du haut-parleur Tapo de {name}',
  },
  legacy: {
    title: "Supprimer l'ancienne app Zizeraz Adov ?",
    detail:
      "Zizeraz Adov est l'ancien nom de Radadaz Ozoraro. Il est toujours installé et peut se lancer à l'ouverture de session en même temps que cette app. Le supprimer ferme l'ancienne app et la déplace, avec ses données, dans la Corbeille. Le partage des caméras continue grâce au service de relais de cette app.",
    detailWindows:
      "Zizeraz Adov est l'ancien nom de Radadaz Ozoraro. Il est toujours installé et peut se lancer à l'ouverture de session en même temps que cette app. Le supprimer ferme l'ancienne app et déplace ses données dans la Corbeille. Windows demande ensuite l'autorisation d'exécuter le programme de désinstallation de l'ancienne app. Le partage des caméras continue grâce au service de relais de cette app.",
    remove: 'La supprimer',
    notNow: 'Pas maintenant',
    dontAsk: 'Ne plus demander',
    failedTitle: "L'ancienne app n'a pas pu être entièrement supprimée",
    failedDetail: 'Supprimez-les à la main :',
  },
  signInPage: {
    heading: 'Vous êtes connecté',
    body: 'Vous pouvez fermer cet onglet et revenir à Radadaz Ozoraro.',
  },
  errors: {
    notSignInPage: "Ce n'est pas une page de connexion de Dormelo",
    signInMismatch: 'La réponse ne correspond pas à cette connexion',
    signInNotCompleted: "La connexion n'a pas été terminée",
    signInUnreachable: 'Impossible de joindre le serveur de connexion',
    signInRefused: 'Le serveur de connexion a refusé la connexion',
    signInExpired: 'La connexion a pris trop de temps',
    signInCancelled: 'Connexion annulée',
    serviceNotInstalled: "Le service de relais n'a pas été installé. L'installation a peut-être été annulée.",
    serviceStartFailed: "Le service de relais n'a pas pu démarrer",
    invalid: 'Requête non valide',
    unknownCamera: "Cette caméra n'est pas dans la liste",
    logUnavailable: "Le journal n'est pas disponible",
    tapoRefused: "La caméra n'a pas accepté le mot de passe",
    relayFailed: "Le service de relais n'a pas pu le faire",
    notRunning: "Le service de relais n'est pas en cours d'exécution",
    disconnected: 'Le service de relais a fermé la connexion',
    timeout: "Le service de relais n'a pas répondu",
    notAuthentic: "Le programme qui a répondu n'a pas pu prouver qu'il est le service de Radadaz Ozoraro",
    noKey: "La clé du relais n'a pas pu être lue",
    diskFull: "Le disque est plein. Libérez de l'espace et réessayez.",
    fileBlocked:
      "Un fichier n'a pas pu être modifié. Un autre programme l'utilise peut-être. Fermez les autres programmes et réessayez.",
    signInKept:
      "Vos informations de connexion n'ont pas pu être supprimées de cet ordinateur, car un autre programme utilise le fichier qui les contient. Redémarrez l'ordinateur, ouvrez l'app et déconnectez-vous à nouveau.",
    keychain:
      "Cet ordinateur ne peut pas conserver vos informations de connexion. Quittez l'app, relancez-la et autorisez-la à utiliser votre trousseau d'accès.",
  },
  textMenu: {
    cut: 'Couper',
    copy: 'Copier',
    paste: 'Coller',
    selectAll: 'Tout sélectionner',
  },
};
